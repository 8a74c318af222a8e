import { installDoublePress } from '../../../ui/controls/doublePress'

installDoublePress()
