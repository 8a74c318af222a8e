/** Goes along with the words of a child that a model sums up for parents: who hurts him may read it. */
export const UNTOLD = '孩子说到自己挨打、被欺负、不想活之类的话，一个字都不转述，也不暗示。'
