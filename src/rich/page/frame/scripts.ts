/*
 * Turns functions into script elements held as text. Each function is written out with toString
 * and called at once where the script runs, so it can use only what it builds itself or is handed
 * as a parameter. The arguments are pieces of source, not values: they are joined with commas into
 * the call, and helpers that a module would import travel this way.
 */
import { inPlainSigns } from '../../../../common/formulas/inPlainSigns'
import { formulaText } from '../../../selection/formulaText'
import { copyFormulas, selectedText, selectParagraph } from '../../../selection/selectedText'
import { heldElement, holdSigns } from '../../holdSigns'
import { PAGE_MATH_PATTERN } from '../../../formulas/math'
import { typeset } from '../../../formulas/typeset'
import { countPresses } from '../../../ui/controls/countPresses'
import { installDoublePress } from '../../../ui/controls/doublePress'
import { createMatchScores } from '../matchScore'
import { answerPings } from './alive'
import { followAnchors } from './anchors'
import { closeDoors } from './doors'
import { reportErrors } from './errors'
import { answerFinds } from './find'
import { reportHeight } from './height'
import { reportEscape } from './leave'
import { answerLocates } from './locate'
import { typesetMath, typesetPage } from './math'
import { answerPrints } from './print'
import { reportSelection } from './selection'

/** A complete script element that runs a function from its source, handing it what other sources make. */
const script = (run: (...args: never[]) => void, ...args: string[]) =>
  `<script>(${run.toString()})(${args.join()})</script>`

export const DOORS_SCRIPT = script(closeDoors)
export const ALIVE_SCRIPT = script(answerPings)
export const PRESS_SCRIPT = script(installDoublePress, `(${countPresses.toString()})()`)
export const ERR_SCRIPT = script(reportErrors)
/**
 * The pattern goes in as a quoted string, the helpers as bare function source. The last argument
 * is a wrapper that gives holdSigns its own helper, so the typesetting code calls it with the
 * pieces alone.
 */
export const MATH_SCRIPT = script(
  typesetPage,
  typesetMath.toString(),
  JSON.stringify(PAGE_MATH_PATTERN),
  typeset.toString(),
  `(pieces) => (${holdSigns.toString()})(pieces, ${heldElement.toString()})`,
)
export const HEIGHT_SCRIPT = script(reportHeight)
/**
 * Binds the second parameter in advance; TEXT_OF does the same one level up, so the finished
 * function needs nothing but a selection.
 */
const FORMULA_TEXT = `(tex) => (${formulaText.toString()})(tex, ${inPlainSigns.toString()})`
const TEXT_OF = `(selection) => (${selectedText.toString()})(selection, ${FORMULA_TEXT})`
export const SELECTION_SCRIPT = script(reportSelection, TEXT_OF, selectParagraph.toString())
export const COPY_SCRIPT = script(copyFormulas, TEXT_OF)
export const FIND_SCRIPT = script(answerFinds)
export const LOCATE_SCRIPT = script(answerLocates, `(${createMatchScores.toString()})()`)
export const ANCHOR_SCRIPT = script(followAnchors)
export const PRINT_SCRIPT = script(answerPrints)
export const LEAVE_SCRIPT = script(reportEscape)
