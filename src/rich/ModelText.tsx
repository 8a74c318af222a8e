import { withoutEscapes } from '../../common/text/escapes'
import { withoutSigns } from '../../common/text/signs'
import { MathText } from './MathText'

/** A short text in a model's own words, without its markup; those of a book or a pupil are for MathText. */
export const ModelText = ({ text }: { text: string }) => (
  <MathText text={withoutSigns(withoutEscapes(text))} />
)
