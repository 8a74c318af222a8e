/** Tells the card about the first thing that goes wrong in a page. */

let told = false
const tell = (text: string) => {
  if (told) return
  told = true
  parent.postMessage({ __veskoPreviewError: (text || '脚本报错').slice(0, 240) }, '*')
}
const textOf = (value: unknown) => {
  try {
    return String((value as Error | undefined)?.message ?? value ?? '')
  } catch {
    return ''
  }
}
window.addEventListener(
  'error',
  (event) => {
    const { target } = event
    if (target instanceof Element) {
      const address = target.getAttribute('src') || target.getAttribute('href') || target.tagName
      tell(`引用了外部资源，加载不了（${address}）`)
    } else tell((event.message || '脚本报错') + (event.lineno ? ` 第 ${event.lineno} 行` : ''))
  },
  true,
)
window.addEventListener('unhandledrejection', ({ reason }) => tell(`有个没接住的错误：${textOf(reason)}`))
