/*
 * Lets a parent set, for one assignment type, which tabs, helpers and uploads it has and what
 * finishing it asks for. The boxes are drawn from the draft's features after resolveTypeFeature
 * has worked them out, and a change is written to the draft at once through patchType, which draws
 * them anew. The type's id finds its stored features, while its canonical code picks wording and
 * the gate for finishing.
 */
import { BUTTONS, tabName } from '../../common/names'
import type { ReactNode } from 'react'
import { QUIZ_MIN_SUMMARY_CHARS, QUIZ_PASS_MARK, QUIZ_QUESTIONS } from '../../common/assignment/quizRules'
import type { TypeCode } from '../../common/assignment/types'
import type { AssignTypeEntry } from '../../common/records/assignment'
import type { TypeFeatureSet } from '../../common/records/settings'
import { canonicalTypeId, isTypeCode } from '../assignment/dictionary'
import {
  ASSIGNMENT_TABS,
  flowOf,
  gateOf,
  isIndispensable,
  isPaperType,
  KNOWLEDGE_VARIANTS,
  LESSON_VARIANTS,
  resolveTypeFeature,
  setTypeFeatures,
  toggleListItem,
} from '../assignment/features'
import { defaultUploadKinds, UPLOAD_KINDS } from '../assignment/uploadKinds'
import { companionModeLabel, RECITE_WORKBENCH_LABEL } from '../companion/modes'
import { Checkbox } from '../ui/controls/Checkbox'
import { currentDraft, editDraft, useDraft } from './draft'
import styles from './TypeFeatureGroup.module.css'

/**
 * The features that are lists of keys. The names serve both to read the view and to write the
 * patch, so they must be the same in both.
 */
type FeatureList = 'tabs' | 'companion' | 'knowledge' | 'lesson' | 'uploads'

/**
 * The features as the boxes show them. Where uploads are left unset the defaults for the type take
 * their place, copied into a new array.
 */
const viewOf = (features: Parameters<typeof resolveTypeFeature>[0], id: string) => {
  const view = resolveTypeFeature(features, id)
  return { ...view, uploads: view.uploads ?? [...defaultUploadKinds(id)] }
}

/**
 * Reads the draft at the moment of the change, not as it was last drawn, so two quick changes
 * build on each other.
 */
const patchType = (id: string, patch: Partial<TypeFeatureSet>) =>
  editDraft({ typeFeatures: setTypeFeatures(currentDraft().typeFeatures, id, patch) })

/**
 * Starts from the resolved list, as the boxes do. If uploads were never set, switching one off
 * stores the remaining defaults, not a list made from nothing.
 */
function toggleTypeFeature(id: string, list: FeatureList, key: string, on: boolean) {
  const now = viewOf(currentDraft().typeFeatures, id)[list]
  patchType(id, { [list]: toggleListItem(now, key, on) })
}

/**
 * The flow of the id decides on the choices: types that are recited get the workbench as a third
 * one. The code serves only for the label of 'coach' in the other types.
 */
function companionChoicesFor(id: string, code: string): { key: string; label: string; title?: string }[] {
  const silent = { key: 'silent', label: '独立完成' }
  if (flowOf(id) !== 'recite') return [silent, { key: 'coach', label: companionModeLabel('coach', code) }]
  return [
    silent,
    { key: 'coach', label: '助我背诵', title: '即「边做边问」那一路：摄像头 + 对话窗' },
    {
      key: 'recite',
      label: RECITE_WORKBENCH_LABEL,
      title: '全屏逐段背的工作台（遮词 / 遮奇 / 遮偶 / 全遮）',
    },
  ]
}

/**
 * Keyed by what gateOf answers. Each key is the field of the feature set that its box reads and
 * writes, and act begins the box's mark, which the type's id completes.
 */
const GATES = {
  summary: { label: '要求小总结', key: 'doneSummary', act: 'set-typesummary' },
  quiz: { label: '要求小测验', key: 'doneQuiz', act: 'set-typequiz' },
} as const

/**
 * The record covers each TypeCode, so a new code doesn't compile until it has an entry here.
 */
const GATE_TITLES: Readonly<Record<TypeCode, string>> = {
  paper: '确认完成后先做一次语音小总结（说难度、哪几道题没把握、考了哪些知识点），说完才标记完成',
  essay: '确认完成后先做一次语音小总结（说作文主题、提纲、自评），说完才标记完成',
  recite: '语音背一遍完整内容；没背全也允许标记完成（只记录测验结果）',
  copy: `语音先归纳（${QUIZ_MIN_SUMMARY_CHARS} 字以上），再答 ${QUIZ_QUESTIONS} 道小题；答对 ${QUIZ_PASS_MARK} 题及以上才能标记完成`,
  reading: `语音归纳这份内容（${QUIZ_MIN_SUMMARY_CHARS} 字以上）即可标记完成`,
  preview: `语音归纳这份内容（${QUIZ_MIN_SUMMARY_CHARS} 字以上）即可标记完成`,
  other: '',
}

/** What the boards of one assignment type show and ask for. */
export function TypeFeatureGroup({ type, types }: { type: AssignTypeEntry; types: AssignTypeEntry[] }) {
  const { id, label } = type
  const view = viewOf(
    useDraft((draft) => draft.typeFeatures),
    id,
  )
  const code = canonicalTypeId(id, types)
  // Makes a box for one key of a list. An indispensable one is shown checked and disabled even if
  // the stored list lacks its key, and nothing is written for it. Its title then says why it can't
  // be switched off, in place of its usual one.
  const box = (list: FeatureList, key: string, text: string, act: string, title?: string) => {
    // The open tabs are passed along because they may bear on what the type can't do without.
    const fixed = isIndispensable(id, list, key, view.tabs)
    return (
      <Checkbox
        key={key}
        label={text}
        title={
          !fixed
            ? title
            : list === 'tabs'
              ? '作业在这里标记完成，所以这一页一直开着'
              : isPaperType(id)
                ? '没有作答照片就不能标记完成，所以这一项一直开着'
                : '作后检查要看作答照片，所以这一项一直开着'
        }
        data-act={act}
        data-key={key}
        disabled={fixed}
        checked={fixed || view[list].includes(key)}
        onValue={(on) => toggleTypeFeature(id, list, key, on)}
      />
    )
  }
  // Where the code has no gate, this is empty and the last row says so in place of a box.
  const fitting = gateOf(code)
  const gate = fitting && GATES[fitting]
  // In the marks of the knowledge and lesson boxes the first colon of the id becomes a hyphen, a:b
  // giving a-b. Sending to parents is a plain flag, so it is patched directly and not toggled in a
  // list.
  return (
    <section data-type={id} className={styles.type}>
      <h4>{label}</h4>
      <ChoiceRow title="页签">
        {ASSIGNMENT_TABS.map((tab) =>
          box('tabs', tab.key, tabName(tab.key, code), `set-typetab-${id}-${tab.key}`),
        )}
      </ChoiceRow>
      <ChoiceRow title="知识大纲" data-group="knowledge">
        {KNOWLEDGE_VARIANTS.map((one) =>
          box('knowledge', one.key, one.label, `set-feat-${one.id.replace(':', '-')}`),
        )}
      </ChoiceRow>
      <ChoiceRow title="作后检查" data-group="lesson">
        {LESSON_VARIANTS.map((one) =>
          box('lesson', one.key, one.label, `set-feat-${one.id.replace(':', '-')}`),
        )}
      </ChoiceRow>
      <ChoiceRow title={tabName('companion', code)}>
        {companionChoicesFor(id, code).map((one) =>
          box('companion', one.key, one.label, `set-typecmp-${id}-${one.key}`, one.title),
        )}
      </ChoiceRow>
      <ChoiceRow title="作业上交">
        {UPLOAD_KINDS.map((one) =>
          box('uploads', one.key, one.label, `set-typeup-${id}-${one.key}`, one.title),
        )}
        <Checkbox
          label={BUTTONS.sendToParents}
          title="把这份作业的作答照片发送到家长微信端小程序（家长可保存相册、转发）"
          data-act={`set-typeup-${id}-sendParent`}
          checked={view.sendParent}
          onValue={(sendParent) => patchType(id, { sendParent })}
        />
      </ChoiceRow>
      <ChoiceRow title="作业完成">
        {code === 'paper' && (
          <p data-act={`type-quiz-note-${id}`}>须上传作答照片才能标记完成（无条件，不设开关）</p>
        )}
        {gate ? (
          <Checkbox
            label={gate.label}
            title={isTypeCode(code) ? GATE_TITLES[code] : undefined}
            data-act={`${gate.act}-${id}`}
            checked={view[gate.key] === true}
            onValue={(on) => patchType(id, { [gate.key]: on })}
          />
        ) : (
          <p>这一类不设完成测验 / 小总结</p>
        )}
      </ChoiceRow>
    </section>
  )
}

/**
 * Whatever isn't title or children, such as data-group, is passed on to the outer element.
 */
type ChoiceRowProps = { title: string; 'data-group'?: string; children: ReactNode }

/** A line of choices behind the word for all of them. */
export const ChoiceRow = ({ title, children, ...marks }: ChoiceRowProps) => (
  <div {...marks} role="group" aria-label={title} className={styles.row}>
    <span className={styles.title}>{title}</span>
    <div className={styles.choices}>{children}</div>
  </div>
)
