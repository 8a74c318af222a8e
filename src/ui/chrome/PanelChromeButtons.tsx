/*
 * Draws the three head buttons of a floating panel for the mode it is given; the host changes the
 * mode in the callbacks. Unlike in `ModalChrome`, minimising is always offered.
 */
import { Copy, Minus, Square } from 'lucide-react'
import { ChromeButton, ChromeButtons } from './ChromeButtons'
import type { WindowMode } from './windowMode'

/**
 * With `prefix` "cf" the buttons are marked `cf-min`, `cf-max` and `cf-close`.
 */
type PanelChromeProps = {
  /** The host's own prefix for the marks of its buttons. */
  prefix: string
  mode: WindowMode
  onMin: () => void
  onMax: () => void
  onClose: () => void
}

/** The buttons in the head of a floating panel. */
export function PanelChromeButtons({ prefix, mode, onMin, onMax, onClose }: PanelChromeProps) {
  // The middle button calls `onMax` in either mode, so the host has to toggle; only its icon and
  // words change here.
  const full = mode === 'full'
  return (
    <ChromeButtons>
      <ChromeButton
        data-act={`${prefix}-min`}
        label="最小化"
        title="最小化（收成右下角的小药丸）"
        onClick={onMin}
      >
        <Minus />
      </ChromeButton>
      <ChromeButton
        data-act={`${prefix}-max`}
        label={full ? '向下还原' : '最大化'}
        title={full ? '向下还原' : '最大化（铺满窗口）'}
        onClick={onMax}
      >
        {full ? <Copy style={{ transform: 'scaleX(-1)' }} /> : <Square />}
      </ChromeButton>
      <ChromeButton data-act={`${prefix}-close`} label="关闭" close onClick={onClose} />
    </ChromeButtons>
  )
}
