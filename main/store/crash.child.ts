import { setDataRoot } from '../base/dataRoot'
import { patchAssignment, removeAssignment } from './assignments'

// Changes and deletes assignments, several at a time, until it is killed, and tells what was reported as stored.
setDataRoot(process.argv[2]!)
for (let count = Number(process.argv[3]) + 1; ; count++) {
  await Promise.all([
    patchAssignment(`a${count % 20}`, { meta: { count }, content: '分数'.repeat(count % 9000) }),
    removeAssignment(`gone${count}`),
    patchAssignment(`a${(count + 7) % 20}`, { title: `第 ${count} 次` }),
  ])
  process.stdout.write(`${count}\n`)
}
