import { Saves } from '../base/saves'

/** Of all tables: a deletion touches several of them, in an order in which it can be cut off. */
export const tableSaves = new Saves()
