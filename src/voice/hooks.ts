/** The voice devices as components use them; whoever leaves the page, or its room, lets go of them. */
import { useEffect, useLayoutEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { useVoiceLocked } from '../conversation/sessions'
import { useNavigation } from '../window/navigation'
import { dictation, type DictationOptions } from './dictation'
import { Speaker } from './Speaker'
import { VoiceSurface, type VoiceSurfaceOptions } from './VoiceSurface'

/** Nobody is heard or spoken to in a room that he has left, nor in what he opened there and put aside. */
const useRoom = () => useNavigation(({ module }) => module)

/** The key is the host's voice key; without one the speaker cares for nobody's turn. */
export function useSpeaker(key?: string) {
  const speaker = useMemo(() => new Speaker(key), [key])
  const room = useRoom()
  useEffect(() => () => speaker.stop(), [speaker, room])
  return { speaker, ...useStore(speaker.state) }
}

/**
 * One voice surface for a host; another key ends what the old one did. The live caption changes with every word, so
 * it isn't part of the answer: `LiveCaption` reads it from `surface.call.stream.state`.
 */
export function useVoiceSurface(key: string, options: VoiceSurfaceOptions) {
  const surface = useMemo(() => new VoiceSurface(key), [key])
  useLayoutEffect(() => surface.update(options))
  const room = useRoom()
  useEffect(() => () => surface.stopAll(), [surface, room])
  const { speaker, recorder, call } = surface
  const { speakingId, isPlaying } = useStore(speaker.state)
  return {
    surface,
    speakingId,
    speaking: isPlaying,
    micOpening: useStore(recorder.state, ({ opening }) => opening),
    recording: useStore(recorder.state, ({ recording }) => recording),
    elapsed: useStore(recorder.state, ({ elapsed }) => elapsed),
    calling: useStore(call.state, ({ phase }) => phase === 'on'),
    callSleeping: useStore(call.sleep.state, ({ sleeping }) => sleeping),
    userSpeaking: useStore(call.vad.state, ({ userSpeaking }) => userSpeaking),
    asrPending: useStore(surface.state, ({ recognizing }) => recognizing > 0),
    voiceLocked: useVoiceLocked(key),
  }
}

/** A microphone button beside a text field; the key is the host's voice key. */
export function useDictation(key: string, options: DictationOptions) {
  const { surface, micOpening, recording, elapsed, asrPending } = useVoiceSurface(key, dictation(options))
  const phase = micOpening ? 'opening' : recording ? 'recording' : asrPending ? 'recognising' : 'idle'
  const toggle = () => {
    // The microphone is on its way to the pupil, or what he said before is on its way into the field.
    if (phase !== 'opening' && phase !== 'recognising') void surface.toggleMic()
  }
  return { phase, elapsed, toggle } as const
}
