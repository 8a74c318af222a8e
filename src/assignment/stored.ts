import type { Assignment } from '../../common/records/assignment'
import { bridge } from '../bridge'
import { wholeRecord } from './records'

/** The record as it is stored now, or null when there is none. */
export async function readAssignment(id: string): Promise<Assignment | null> {
  const stored = await bridge.getAssignment(id)
  return stored && wholeRecord(stored)
}
