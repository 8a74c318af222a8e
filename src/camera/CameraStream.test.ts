/*
 * Runs CameraStream on a fake device that counts live tracks, records the requested ids and can
 * delay, refuse or end a stream. Covered are overlapping starts, the fallback to the default
 * camera, the wording of failures, and unplugging.
 */
import { expect, it, vi } from 'vitest'
import { CameraStream } from './CameraStream'

function desk() {
  let live = 0
  const asked: (string | undefined)[] = []
  const failures: Record<string, string> = {}
  // While undefined, requests pass at once. After hold() each one parks its resolve here until
  // grant() empties the list.
  let waiting: (() => void)[] | undefined
  let unplug = () => {}
  const open = async ({ deviceId }: MediaTrackConstraints) => {
    const id = (deviceId as { exact: string } | undefined)?.exact
    asked.push(id)
    if (waiting) await new Promise<void>((resolve) => waiting!.push(resolve))
    // A request without an id looks up its failure under 'default'.
    const failure = failures[id ?? 'default']
    if (failure)
      throw Object.assign(new Error(failure === 'Timeout' ? 'Timeout starting video source' : '坏了'), {
        name: failure,
      })
    live++
    const track = {
      stop: () => void live--,
      addEventListener: (_: string, ended: () => void) => (unplug = ended),
    }
    return { getTracks: () => [track], getVideoTracks: () => [track] } as unknown as MediaStream
  }
  return {
    camera: new CameraStream(open),
    asked,
    failures,
    live: () => live,
    unplug: () => unplug(),
    hold: () => void (waiting = []),
    grant: () => waiting?.splice(0).forEach((go) => go()),
  }
}

it('stops a camera that arrives after its dialog closed, and one that was asked for before another', async () => {
  const { camera, hold, grant, live } = desk()
  hold()
  const first = camera.start('a')
  const second = camera.start('b')
  await vi.waitFor(() => grant())
  await Promise.all([first, second])
  // Both requests are granted, but the start of 'a' remembers count 1 while the counter is at 2,
  // so it stops its own track.
  expect([live(), camera.state.getState().status]).toEqual([1, 'on'])
  const third = camera.start('b')
  camera.close()
  grant()
  await third
  // An abandoned start reports neither success nor error: the status is still the one that close()
  // set.
  expect([live(), camera.state.getState().status]).toEqual([0, 'starting'])
})

// A named camera that fails is followed by one request without an id, and the second failure is
// the one worded. Without a name there is no second request.
it.each([
  ['a', { a: 'NotFoundError' }, 'on', '', ['a', undefined]],
  ['a', { a: 'X', default: 'NotAllowedError' }, 'error', '摄像头权限被拒绝', ['a', undefined]],
  ['', { default: 'NotFoundError' }, 'error', '未检测到摄像头设备', [undefined]],
  ['', { default: 'NotReadableError' }, 'error', '摄像头正被别的程序用着', [undefined]],
  ['', { default: 'Timeout' }, 'error', '请拔下来重新接好', [undefined]],
  ['', { default: 'AbortError' }, 'error', '摄像头开启失败：坏了', [undefined]],
])('camera "%s" with %o ends as %s %s', async (id, failing, status, error, tried) => {
  const { camera, failures, asked } = desk()
  Object.assign(failures, failing)
  await camera.start(id)
  expect(camera.state.getState().status).toBe(status)
  expect(camera.state.getState().error).toContain(error)
  expect(asked).toEqual(tried)
})

it('shows nothing of a camera that was unplugged, and the picture again after a retry', async () => {
  const { camera, unplug } = desk()
  // An EventTarget suffices, since attach() only adds a resize listener and playing needs just
  // srcObject and play().
  const video = Object.assign(new EventTarget(), { srcObject: null, play: () => Promise.resolve() })
  camera.attach(video as unknown as HTMLVideoElement)
  await camera.start('')
  expect(video.srcObject).not.toBeNull()
  unplug()
  expect([video.srcObject, camera.state.getState().error]).toEqual([null, '摄像头断开了，接好以后点「重试」'])
  await camera.start('')
  expect([video.srcObject === null, camera.state.getState()]).toMatchObject([
    false,
    { status: 'on', error: '' },
  ])
})
