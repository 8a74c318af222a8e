/*
 * The page shown when no homework is chosen or a new one is being registered. It offers ways to
 * take in a whole stack, and below them one button for each type to register a single homework.
 * The picked type is kept in the state of the page, so it is forgotten when the page is unmounted.
 */
import { Camera, ImageUp, Mic } from 'lucide-react'
import { useState } from 'react'
import { useDictionary } from '../assignment/dictionary'
import { openPhotoImport, openRegisterCapture, openRegistration } from '../register/openRegistration'
import { Button } from '../ui/controls/Button'
import { Sprout } from '../ui/controls/Sprout'
import { useHome } from './homeState'
import { registerWaysOf } from './registerWays'
import styles from './StartPage.module.css'

/** Where a day begins: a whole stack at once, or one homework by its kind. */
export function StartPage() {
  const registering = useHome((state) => state.registering)
  const { types } = useDictionary()
  // Empty until the pupil picks a type; Ways hands it on as it is, so a default is never passed
  // off as his choice.
  const [picked, setPicked] = useState('')
  // With nothing picked, paper is taken, or the first type where the dictionary has no paper. If
  // it lists only essay and recite, essay is marked and gives the wording, while picked stays
  // empty. An empty dictionary leaves type undefined, and the hint is shown instead.
  const type = types.find(({ id }) => id === (picked || 'paper')) ?? types[0]
  return (
    <div className={styles.start}>
      <Sprout />
      <h1 data-act="home-empty-title">{registering ? '登记作业' : '这一天还没有作业'}</h1>
      <p className={styles.lead}>
        请梳理今日作业，做好时间规划。建议上传今日在校完成的试卷，提取知识、错题，查漏补缺。
      </p>
      {type ? (
        // Only a type that the pupil picked holds for the whole stack; else each sheet is recognised as what it is.
        <Ways type={type} picked={picked} />
      ) : (
        <p data-act="empty-type-hint">请先选择作业类型</p>
      )}
      <p className={styles.or}>或者只登记一份：</p>
      <div data-act="empty-types" role="group" aria-label="作业类型" className={styles.types}>
        {types.map(({ id, label }) => (
          <Button
            key={id}
            size="l"
            data-act={`empty-type-${id}`}
            aria-pressed={id === type?.id}
            onClick={() => {
              // Kept beyond this click: the wording above and a later stack follow the same type.
              setPicked(id)
              openRegistration(id)
            }}
          >
            {label}
          </Button>
        ))}
      </div>
    </div>
  )
}

/**
 * Capture and import take picked, which may be empty, but voice registers a single homework and so
 * takes the id of the type in effect. The voice button appears only for types that have words for
 * it; paper has none.
 */
function Ways({ type, picked }: { type: Parameters<typeof registerWaysOf>[0]; picked: string }) {
  const ways = registerWaysOf(type)
  return (
    <div className={styles.ways}>
      <button
        type="button"
        data-act="empty-capture"
        className={styles.first}
        onClick={() => void openRegisterCapture(picked)}
      >
        <Camera aria-hidden />
        <b>{ways.capture}</b>
        <span>连续拍摄多科试卷，一起登记</span>
      </button>
      <button type="button" data-act="empty-import" onClick={() => void openPhotoImport(picked)}>
        <ImageUp aria-hidden />
        <b>{ways.import}</b>
        <span>连续上传多科试卷，一起登记</span>
      </button>
      {ways.voice && (
        <button type="button" data-act="empty-voice" onClick={() => openRegistration(type.id, 'ai')}>
          <Mic aria-hidden />
          <b>{ways.voice}</b>
          <span>口述作业内容及要求，自动登记</span>
        </button>
      )}
    </div>
  )
}
