/** Whom the exercises of schoolbooks tell of, as words of a lexicon. */
export const EXERCISE_HEROES = '小明 小红 小刚 小华 小丽 小军 小芳 小强 甲 乙'
