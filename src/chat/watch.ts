import { loadMainChat, watchMainStorage } from './mainStorage'
import { watchMainVoice } from './mainVoice'

/** Brings the main chat to life for as long as the window is open. */
export function watchMainChat(): () => void {
  void loadMainChat()
  const ends = [watchMainStorage(), watchMainVoice()]
  return () => ends.forEach((end) => end())
}
