/*
 * Draws the head buttons of a modal dialog for a given mode and hands each press to a callback,
 * keeping no state itself. Without `onMin` there is no minimise button, which `ModalDialog` uses
 * for awaited dialogs.
 */
import { Maximize2, Minimize2, Minus } from 'lucide-react'
import { ChromeButton, ChromeButtons } from './ChromeButtons'
import type { WindowMode } from './windowMode'

type ModalChromeProps = { mode: WindowMode; onMin?: () => void; onFull: () => void; onClose: () => void }

/** The buttons in the head of a modal dialog. */
export function ModalChrome({ mode, onMin, onFull, onClose }: ModalChromeProps) {
  // `normal` and `min` look the same here.
  const full = mode === 'full'
  return (
    <ChromeButtons>
      {onMin && (
        <ChromeButton data-act="modal-min" label="最小化" onClick={onMin}>
          <Minus />
        </ChromeButton>
      )}
      <ChromeButton data-act="modal-fs" label={full ? '退出全屏' : '全屏'} onClick={onFull}>
        {full ? <Minimize2 /> : <Maximize2 />}
      </ChromeButton>
      <ChromeButton data-act="modal-close" label="关闭" close onClick={onClose} />
    </ChromeButtons>
  )
}
