import { afterAll } from 'vitest'
import { finish } from './app/afterwards'

afterAll(finish)
