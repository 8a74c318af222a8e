/** Each word that is dictated stands before his eyes. */
export const ON_SCREEN = '你的话也显示在他面前的屏幕上：听写时先请他只看本子，再一次报一个。'

/** Goes along with what a pupil says aloud: rules for answers that are read out help only a model that knows which are. */
export const SPOKEN_ASK = `（学生这一句是说出来的，你的回答会马上念给他听：用口语直接说重点，句子要短；他没有要求画图、列表或做页面，就只说话。这一句是语音识别出来的，可能有同音字，按意思理解。${ON_SCREEN}）`
