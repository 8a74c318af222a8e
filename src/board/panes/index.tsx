/*
 * Assigns to each tab the component that fills it, all of them taking just the assignment. The
 * Record over TabKey makes the type check fail if a tab has no pane.
 */
import type { ComponentType } from 'react'
import type { Assignment } from '../../../common/records/assignment'
import { CompanionPane } from '../../companion/CompanionPane'
import type { TabKey } from '../../pane/boardHost'
import { PaneHead } from '../PaneHead'
import { ContentPane } from './ContentPane'
import { KnowledgePane } from './KnowledgePane'
import { LessonPane } from './LessonPane'
import { SubmitPane } from './SubmitPane'
import { WeakPane } from './WeakPane'

type Pane = ComponentType<{ assignment: Assignment }>

/**
 * Called while the module loads, not during a render: a component made anew each time would be a
 * new type to React, which would remount the pane and lose its state.
 */
const headed = (tab: TabKey, Inner: Pane): Pane =>
  function Headed({ assignment }) {
    return (
      <>
        <PaneHead tab={tab} />
        <Inner assignment={assignment} />
      </>
    )
  }

/** What each tab shows. */
export const PANES: Readonly<Record<TabKey, Pane>> = {
  content: ContentPane,
  map: KnowledgePane,
  companion: headed('companion', CompanionPane),
  submit: headed('submit', SubmitPane),
  lesson: LessonPane,
  weak: WeakPane,
}
