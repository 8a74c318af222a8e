/*
 * Gives the page the members of `historyTable` under `historyAPI`.
 */
import { historyTable } from '../../common/bridge/tables'
import { expose } from './expose'

expose('historyAPI', historyTable)
