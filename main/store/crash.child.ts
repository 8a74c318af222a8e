import { setDataRoot } from '../base/dataRoot'
import { patchAssignment, removeAssignment } from './assignments'
import { assignments } from './tables'

// Changes and deletes assignments, several at a time, until it is killed, and tells what was reported as stored.
setDataRoot(process.argv[2]!)
for (let count = Number(process.argv[3]) + 1; ; count++) {
  await Promise.all([
    patchAssignment(`a${count % 20}`, { meta: { count }, content: '分数'.repeat(count % 9000) }),
    removeAssignment(`gone${count}`),
    patchAssignment(`a${(count + 7) % 20}`, { title: `第 ${count} 次` }),
  ])
  // Of a large table, while the next changes come.
  if (count % 3 === 0) void assignments.fold()
  process.stdout.write(`${count}\n`)
}
