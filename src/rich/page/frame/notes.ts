/** The frame may open no dialogs: what a page has to say stands in it for a while, and what it asks is granted. */

const MOST = 3
const SHORTEST_MS = 4000
const SIGN_MS = 100

if (parent !== window) {
  const note = document.createElement('div')
  note.popover = 'manual'
  note.role = 'alert'
  let said: string[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Where the pupil looks: the page may be higher than what is seen of it. */
  let pressed = 0
  window.addEventListener('pointerdown', ({ clientY }) => (pressed = clientY), true)

  window.alert = (text: unknown = '') => {
    said = [...said, String(text).slice(0, 500)].slice(-MOST)
    note.textContent = said.join('\n')
    const top = Math.max(12, Math.min(pressed - 90, innerHeight - 120))
    note.style.cssText = `all:initial;position:fixed;inset:${top}px 0 auto;display:block;width:fit-content;max-width:80%;max-height:50%;overflow:hidden;margin:0 auto;padding:12px 20px;border-radius:10px;background:#185fa5;color:#fff;font:16px/1.6 'Segoe UI','Microsoft YaHei',system-ui,sans-serif;white-space:pre-wrap;pointer-events:none`
    // Anew each time, so that it lies above whatever has been opened since.
    note.remove()
    document.body.append(note)
    note.showPopover()
    clearTimeout(timer)
    timer = setTimeout(
      () => {
        said = []
        note.remove()
      },
      SHORTEST_MS + SIGN_MS * note.textContent.length,
    )
  }
  window.print = () => alert('要打印，请点这个网页上方的「下载」，选「PDF 文件」。')
  let granted = 0
  window.confirm = () => {
    if (!granted) setTimeout(() => (granted = 0))
    // A script may play again for as long as it's told yes.
    return ++granted < 9
  }
}
