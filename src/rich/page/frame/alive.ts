/** Answers the card, which asks now and then whether the page still runs and is still the one that it shows. */

window.addEventListener('message', ({ source, data }: MessageEvent<{ __veskoPreviewPing?: true } | null>) => {
  if (source === parent && data?.__veskoPreviewPing) parent.postMessage({ __veskoPreviewPong: true }, '*')
})
