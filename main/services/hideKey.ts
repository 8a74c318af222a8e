/** A text in which a service key cannot be read; messages are stored, logged and shown. */
export function hideKey(text: string, key: string): string {
  return key ? text.replaceAll(key, '***') : text
}

/**
 * A failure that may leave the HTTP client: that one quotes a key that it can't send, such as one with a line
 * break in it. The name stays, so that an abort is still known as one.
 */
export function withoutKey(error: unknown, key: string): unknown {
  if (!(error instanceof Error) || !key || !error.message.includes(key)) return error
  return Object.assign(new Error(hideKey(error.message, key)), { name: error.name })
}
