import { useState } from 'react'

const CHART_FOLD_KEY = 'wb.charts.folded'

function stored(): boolean | undefined {
  try {
    const text = localStorage.getItem(CHART_FOLD_KEY)
    return text === '1' ? true : text === '0' ? false : undefined
  } catch {
    return undefined
  }
}

/** Whether the charts are folded away, as the pupil last chose. */
export function useFolded(byDefault: boolean): [boolean, () => void] {
  const [folded, setFolded] = useState(() => stored() ?? byDefault)
  const flip = () => {
    setFolded(!folded)
    try {
      localStorage.setItem(CHART_FOLD_KEY, folded ? '0' : '1')
    } catch {
      // The choice then lasts as long as the page.
    }
  }
  return [folded, flip]
}
