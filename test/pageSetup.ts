/*
 * Gives Testing Library's asynchronous queries the same patience as Vitest's own waiting.
 */
import { configure } from '@testing-library/react'
import { PATIENCE } from './patience'

configure({ asyncUtilTimeout: PATIENCE })
