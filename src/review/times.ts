/*
 * Formats a numeric time as a day, a clock reading or a date with minutes, falling back to fixed
 * wording when a helper returns nothing.
 */
import { dateTimeToMinute, dateTimeToSecond, weekdayLabel } from '../../common/time/labels'
import { dayOf } from './operations'

/** 03-05 周四 */
export function rowDay(at: number): string {
  const day = dayOf(at)
  return day ? `${day.slice(5)} ${weekdayLabel(day)}` : '日期未知'
}

export const rowClock = (at: number): string => dateTimeToSecond(at).slice(-8) || '--:--:--'
export const rowTime = (at: number): string => dateTimeToMinute(at) || '这条没有记下时间'
