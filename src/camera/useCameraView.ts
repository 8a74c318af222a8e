import { normalizeCamera } from '../../common/settings/normalize'
import { derivedFromSettings } from '../window/derived'

const view = derivedFromSettings((settings) => settings?.camera, normalizeCamera)

/** The camera and its adjustments as the settings have them now. */
export const useCameraView = view.use

/** The same for actions, which run outside of a component. */
export const currentCameraView = view.current
