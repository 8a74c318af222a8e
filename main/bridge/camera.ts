/*
 * Gives the page the members of `cameraTable` under `camAPI`.
 */
import { cameraTable } from '../../common/bridge/tables'
import { expose } from './expose'

expose('camAPI', cameraTable)
