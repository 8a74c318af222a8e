import { app } from 'electron'
import { speechService } from '../../resources/build-settings.json'

/**
 * The one address of the speech service, as the build sets it. The pupil's key travels there in a header, so only
 * development runs may be pointed elsewhere.
 */
const base = (): string => (!app.isPackaged && process.env.SPEECH_SERVICE) || speechService

export const speechUrl = (path: string): string => base() + path

/** A secure address gives a secure socket. */
export const speechSocketUrl = (path: string): string => speechUrl(path).replace(/^http/, 'ws')
