import { setDataRoot } from '../base/dataRoot'
import { patchAssignment } from './assignments'

// Changes one assignment after the other until it is killed, and tells which changes were reported as stored.
setDataRoot(process.argv[2]!)
for (let count = Number(process.argv[3]) + 1; ; count++) {
  await patchAssignment(`a${count % 20}`, { meta: { count }, content: '分数'.repeat(count % 9000) })
  process.stdout.write(`${count}\n`)
}
