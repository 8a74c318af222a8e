/** Which kind of homework a pupil means by his words, among the types that the family has. */
import type { AssignTypeEntry } from '../../common/records/assignment'
import { withoutTitles } from '../../common/assignment/bookTitles'
import { codeInWords } from '../../common/assignment/typeWords'
import { codeOfTypeId, LEGACY_LABEL_TO_CODE, typeForCode } from '../../common/assignment/types'

/**
 * The names of its own by which a family may say a type: 🎧听写 without its icon, and 单元卷/周测 by either word. Those that
 * every family has are read by their meaning, as 阅读 in 阅读理解 is none.
 */
const ownNames = ({ id, label }: AssignTypeEntry): string[] =>
  label
    .split(/[/、]/)
    .map((name) => name.replace(/[^\p{L}\p{N}]+/gu, ''))
    .filter((name) => name.length > 1 && LEGACY_LABEL_TO_CODE.get(name) !== codeOfTypeId(id))

/** The id of the type that texts name, of which the first ones tell most; empty when they name none. */
export function typeInWords(texts: readonly string[], types: readonly AssignTypeEntry[]): string {
  const codes = texts.map(codeInWords)
  const said = codes.findIndex(Boolean)
  const code = codes[said]
  const names = types.flatMap((type) => ownNames(type).map((name) => ({ id: type.id, name })))
  const own = texts
    // 把单词抄四遍，明天听写 is no 听写 yet.
    .slice(0, said < 0 ? texts.length : said + 1)
    .map(withoutTitles)
    .flatMap((words) =>
      names
        .filter(({ name }) => words.includes(name))
        // 英语听写 says more than 听写.
        .sort((a, b) => b.name.length - a.name.length),
    )
    // Where 其他 is called 作业, 语文作业：背《秋思》 is a recitation all the same.
    .find(({ id, name }) => !code || ['other', codeOfTypeId(id), codeInWords(name)].includes(code))
  return own?.id ?? (code && typeForCode(code, types)) ?? ''
}
