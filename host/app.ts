import { EventEmitter } from 'node:events'
import * as identity from './identity'

class App extends EventEmitter {
  readonly isPackaged = false
  getAppPath = identity.getAppPath
  getName = identity.getName
  setName = identity.setName
  getVersion = identity.getVersion
  getPath = identity.getPath
  setPath = identity.setPath
  get name(): string {
    return identity.getName()
  }
  set name(value: string) {
    identity.setName(value)
  }
}

export const app = new App()
