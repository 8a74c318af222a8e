// What `import … from 'electron'` gives where Electron itself can't be had. Importing it has no side effects.
export { app } from './app'
