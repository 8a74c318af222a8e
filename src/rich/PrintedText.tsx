import { UNDERLINED, withoutUnderlines } from '../../common/text/underlined'
import { MathText } from './MathText'

/** A line of a book or a paper: He goes to school <u>by bus</u>.（对划线部分提问） */
export const PrintedText = ({ text }: { text: string }) =>
  text.split(UNDERLINED).map((part, at) => {
    const words = <MathText key={at} text={withoutUnderlines(part)} />
    return at % 2 ? <u key={at}>{words}</u> : words
  })
