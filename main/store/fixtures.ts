/*
 * Gives store tests a temporary data folder and ready-made records. The folder's hooks make a new
 * one before each test and remove it afterwards, while the helpers always point to the current
 * one. The record builders fill in every member a test does not care about, and whatever it passes
 * replaces the default.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { AskBagItem, KbEntry, WrongItem } from '../../common/records/study'
import { setDataRoot } from '../base/dataRoot'
import { whenSaved } from '../base/saves'

/** Gives every test of a file a data folder of its own; answers what reads and writes in it. */
export function freshDataRoot() {
  // Empty until the first hook runs, so the helpers belong inside tests and hooks, not at the top
  // of a file.
  let dir = ''
  // Hooks run in the order they are registered: call this before a `beforeEach` that puts files.
  beforeEach(() => {
    dir = fs.mkdtempSync(path.join(os.tmpdir(), 'store-'))
    setDataRoot(dir)
  })
  afterEach(async () => {
    vi.restoreAllMocks()
    // Removal goes through `whenSaved`, as a write still under way would otherwise meet a missing
    // folder.
    await whenSaved(() => fs.rmSync(dir, { recursive: true, force: true }))
  })
  const at = (name: string) => path.join(dir, name)
  return {
    at,
    read: (name: string) => fs.readFileSync(at(name), 'utf8'),
    put(name: string, content: unknown) {
      fs.mkdirSync(path.dirname(at(name)), { recursive: true })
      // A string is written as it stands, which allows broken JSON or raw photo content; anything
      // else is encoded.
      fs.writeFileSync(at(name), typeof content === 'string' ? content : JSON.stringify(content))
    },
    // Sorted, because the order of a folder listing depends on the file system.
    names: (folder: string) => fs.readdirSync(at(folder)).sort(),
  }
}

/**
 * Members are replaced whole: passing `images` also drops the default a.jpg. The creation time is
 * 1, so tests about age must set their own.
 */
export const assignment = (id: string, more: Partial<Assignment> = {}): Assignment => ({
  id,
  date: '2026-11-05',
  subject: '数学',
  type: 'paper',
  title: '分数练习',
  description: '',
  requirement: '',
  images: { before: ['a.jpg'], after: [] },
  analysisStatus: 'pending',
  studyStatus: 'todo',
  meta: {},
  wrongItemIds: [],
  createdAt: 1,
  updatedAt: 1,
  ...more,
})

/**
 * Belongs to 'a1', but the default assignment does not list it in return.
 */
export const wrongItem = (id: string, more: Partial<WrongItem> = {}): WrongItem => ({
  id,
  assignmentId: 'a1',
  subject: '数学',
  question: `第${id}题`,
  questionText: '',
  reason: '看错了符号',
  knowledgePoint: '',
  diagnosis: { kp: [], combo: '', step: '', cause: '', ver: 1 },
  date: '2026-11-05',
  state: 'open',
  createdAt: 1,
  ...more,
})

/**
 * The id is part of the text, so questions with different ids never share a text by default.
 */
export const question = (id: string, more: Partial<AskBagItem> = {}): AskBagItem => ({
  id,
  text: `为什么${id}`,
  subject: '',
  source: '手动登记',
  state: 'open',
  createdAt: 1,
  ...more,
})

/**
 * Queued by default, and so among the active jobs.
 */
export const job = (id: string, more: Partial<Job> = {}): Job => ({
  id,
  kind: 'analyze-assignment',
  targetId: 'a1',
  status: 'queued',
  progress: { done: 0, total: 3, label: '排队中' },
  createdAt: 1,
  updatedAt: 1,
  ...more,
})

export const kbEntry = (id: string, more: Partial<KbEntry> = {}): KbEntry => ({
  id,
  subject: '数学',
  scope: 'day',
  period: '2026-11-05',
  title: '分数',
  sourceIds: ['a1'],
  knowledgeMap: '- 分数',
  lessonPlan: '',
  createdAt: 1,
  ...more,
})
