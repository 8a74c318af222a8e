import { withoutEscapes } from '../../common/text/escapes'
import { withoutSigns } from '../../common/text/signs'
import { PrintedText } from './PrintedText'

/** A short text in a model's own words, without its markup; those of a book are for PrintedText, a pupil's for MathText. */
export const ModelText = ({ text }: { text: string }) => (
  <PrintedText text={withoutSigns(withoutEscapes(text))} />
)
