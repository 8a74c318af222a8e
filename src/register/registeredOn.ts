import { todayStr } from '../../common/time/date'
import { dayLabel } from '../../common/time/labels'

/** What stands beside the title of a registration: another day than today is easily overlooked. */
export const registeredOn = (day: string, photos: number): string =>
  [day !== todayStr() && `登记到 ${dayLabel(day)}`, photos > 0 && `共 ${photos} 张照片`]
    .filter(Boolean)
    .join(' · ')
