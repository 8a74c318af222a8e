import { useImageUrl } from './references'

/** A stored picture or a data URL as it is by now: it follows when the picture is turned anywhere in the page. */
export const Picture = ({ name, alt }: { name: string; alt: string }) => (
  <img src={useImageUrl(name)} alt={alt} loading="lazy" draggable={false} />
)
