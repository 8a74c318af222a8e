import type { ComponentProps } from 'react'
import { TextField } from '../ui/controls/TextField'
import { editMaskedKey } from './maskedKey'

type KeyFieldProps = Omit<ComponentProps<typeof TextField>, 'value' | 'onValue' | 'type'> & {
  value: string
  onValue: (key: string) => void
}

/** A service key, which the page knows only as its mask once it is stored. */
export const KeyField = ({ value, onValue, ...rest }: KeyFieldProps) => (
  <TextField
    placeholder="粘贴 API Key"
    autoComplete="off"
    spellCheck={false}
    {...rest}
    type="password"
    value={value}
    onValue={(typed) => onValue(editMaskedKey(value, typed))}
    onFocus={(event) => event.target.select()}
  />
)
