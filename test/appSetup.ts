import { afterAll } from 'vitest'
import { finish } from './app/afterwards'
import { forgetStrangers } from './samples/recognise'

// The later one runs first.
afterAll(forgetStrangers)
afterAll(finish)
