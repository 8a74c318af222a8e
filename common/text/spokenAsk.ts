/** Goes along with what a pupil says aloud: rules for answers that are read out help only a model that knows which are. */
export const SPOKEN_ASK =
  '（学生这一句是说出来的，你的回答会马上念给他听：用口语直接说重点，句子要短；他没有要求画图、列表或做页面，就只说话。这一句是语音识别出来的，可能有同音字，按意思理解。）'
