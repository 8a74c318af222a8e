import { smallUrl, useImageUrl } from './references'

/** A small view of a stored picture or a data URL as it is by now: it follows when the picture is turned anywhere in the page. */
export const Picture = ({ name, alt }: { name: string; alt: string }) => (
  <img src={smallUrl(useImageUrl(name))} alt={alt} loading="lazy" draggable={false} />
)
