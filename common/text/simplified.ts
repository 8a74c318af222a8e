/** Traditional characters of the words that replies are read by, and full-width digits, each before its usual form. */
const PAIRS =
  '對对錯错誤误確确評评價价誦诵內内圖图這这張张無无識识別别統统攝摄轉转寫写為为題题斷断選选擇择預预習习閱阅讀读試试練练課课數数語语學学歷历過过沒没結结論论總总導导塊块點点維维認认見见發发現现應应問问說说請请幫帮協协處处隨随還还檢检測测驗验單单實实號号當当後后業业麼么兒儿診诊進进譯译詩诗詞词講讲頁页釋释訂订調调補补賞赏歸归納纳紹绍復复綱纲檔档計计劃划細细詳详遺遗嗎吗繼继續续時时聯联歡欢儘尽訴诉傳传給给聽听讓让親亲愛爱謎谜啟启們们０0１1２2３3４4５5６6７7８8９9'

const SIMPLE = new Map([...PAIRS.matchAll(/(.)(.)/gu)].map(([, from = '', to = '']) => [from, to]))
const ANY = new RegExp(`[${[...SIMPLE.keys()].join('')}]`, 'g')

/** For comparing only: of the same length, so that places in it are places in the text. */
export const simplified = (text: string): string => text.replace(ANY, (sign) => SIMPLE.get(sign)!)
