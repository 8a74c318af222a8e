/** A text in which a service key cannot be read; messages are stored, logged and shown. */
export function hideKey(text: string, key: string): string {
  return key ? text.replaceAll(key, '***') : text
}

/**
 * What may be said of a failed call. A key copied along with a blank or some Chinese never works, and the HTTP
 * client words that for programmers. Other failures lose only the key, which services like to quote; the name stays,
 * so that an abort is still known as one.
 */
export function withoutKey(error: unknown, key: string): unknown {
  if (/[^!-~]/.test(key)) return new Error('API Key 里混进了空格、换行或中文，请重新复制一遍再填')
  if (!(error instanceof Error) || !key || !error.message.includes(key)) return error
  return Object.assign(new Error(hideKey(error.message, key)), { name: error.name })
}
