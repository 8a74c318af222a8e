/** A text as it may stand inside HTML and its double-quoted attributes. */
export const escapeHtml = (text: string | null | undefined): string =>
  (text ?? '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
