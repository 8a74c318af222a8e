import { withoutEscapes } from '../../common/text/escapes'
import { withoutSigns } from '../../common/text/signs'
import { PrintedText } from './PrintedText'

/** No text holds these characters. */
const marked = (words: string) => `\u0002${words}\u0003`
const BOLD = /\u0002([^\u0003]*)\u0003/

/**
 * A short text in a model's own words, of whose markup only bold words stay: an exercise may ask about them. Texts of a
 * book are for PrintedText, a pupil's for MathText.
 */
export const ModelText = ({ text }: { text: string }) =>
  withoutSigns(withoutEscapes(text), marked)
    .split(BOLD)
    .map((part, at) => {
      const words = <PrintedText key={at} text={part} />
      return at % 2 ? <strong key={at}>{words}</strong> : words
    })
