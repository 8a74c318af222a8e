// What the measurement of the tables needs of the main process, loaded in one piece so that it shares one state.
export { setDataRoot } from '../../main/base/dataRoot'
export { getAssignment, loadAssignments, patchAssignment } from '../../main/store/assignments'
