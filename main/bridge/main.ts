/*
 * Gives the page the members of `mainTable` under `veskoAPI`.
 */
import { mainTable } from '../../common/bridge/tables'
import { expose } from './expose'

expose('veskoAPI', mainTable)
