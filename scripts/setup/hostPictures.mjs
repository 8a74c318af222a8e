/**
 * Without Electron, stored pictures come by a detour over the host's own address. The page of a development server has
 * another one, so its policy must name it.
 * @type {import('vite').Plugin}
 */
export const hostPictures = {
  name: 'host-pictures',
  transformIndexHtml: (html) => html.replace(/(?<=frame-src|img-src)(?= )/g, ' http://app.localhost'),
}
