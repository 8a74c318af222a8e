/**
 * The address of an upload or a file from the parents. The name usually takes the place of a host name, whose
 * rules forbid some characters in every form that normalising gives them, such as the full-width colon; such
 * names travel in the path.
 */
export function fileAddress(name: string): string {
  const encoded = encodeURIComponent(name)
  const fitsHost = !/[#%/:<>?@[\\\]^|]|\.\.|\.\d*$/.test(name.normalize('NFKC'))
  return fitsHost ? `appfile://${encoded}` : `appfile://file/${encoded}`
}
