/*
 * Tables of answers and failures fix how a reply of the parent service is unwrapped, worded and
 * judged. The first tables go from the raw text to the flat answer, and from there to the sentence
 * for a refusal. The later ones start from errors and settle what is said of them and whether the
 * request may have arrived. No case shares state with another.
 */
import { expect, test } from 'vitest'
import { friendly, mayHaveArrived, reasonOf, refusalOf, unwrapBody } from './answer'

// In the second row the inner ok wins over the outer one, because the fields of the body are
// spread last. A body that is no JSON object adds nothing and stays as the text it was.
test.each<[string, object]>([
  ['{"ok":true,"code":"1"}', { ok: true, code: '1' }],
  ['{"statusCode":200,"ok":false,"body":"{\\"ok\\":true}"}', { statusCode: 200, ok: true }],
  ['{"code":"X","body":"<html>"}', { code: 'X', body: '<html>' }],
  ['{"code":"X","body":"[1]"}', { code: 'X', body: '[1]' }],
  ['[1]', {}],
  ['<html>', {}],
])('the answer %s is read as %o', (text, answer) => {
  expect(unwrapBody(text)).toMatchObject(answer)
  // toMatchObject({}) accepts an object with any fields, so the rows that expect nothing need this
  // second check.
  expect(Object.keys(unwrapBody(text)).length > 0).toBe(Object.keys(answer).length > 0)
})

const TOO_LARGE = '单个请求超过网关 100KB 上限（请把客户端升级到带分片发送的新版）'

// A blank error is trimmed to nothing and passed over, so the first row gets its message, which
// comes before msg.
test.each<[object, number, string]>([
  [{ error: ' ', message: ' 忙 ', msg: '别的' }, 500, '忙'],
  [{ error: '长'.repeat(200) }, 200, '长'.repeat(180)],
  [{ code: 'exceed_max_payload_size', message: '' }, 413, TOO_LARGE],
  [{ code: 'EXCEED_MAX_PAYLOAD_SIZE', message: '太大' }, 413, '太大'],
  [{ data: 'EXCEED_MAX_PAYLOAD_SIZE' }, 413, TOO_LARGE],
  [{ code: 'X1' }, 502, '服务异常（X1 / HTTP 502）'],
  [{ linkToken: 'secret' }, 404, '服务返回 HTTP 404'],
  [{ linkToken: 'secret' }, 200, ''],
])('%o with status %i means "%s"', (answer, status, reason) => {
  // The raw text goes in as well: the row that names the code only in data is recognised by it,
  // while linkToken must not show up in a sentence.
  expect(reasonOf(answer as never, status, JSON.stringify(answer))).toBe(reason)
})

test.each([
  ['fetch failed', '连不上家长服务，请检查联网状态'],
  ['The operation was aborted due to TIMEOUT', '连不上家长服务，请检查联网状态'],
  ['文件内容超过分片上限', '连接失败：文件内容超过分片上限'],
  ['Cannot read properties of null', '连接失败，请稍后再试'],
])('"%s" is said as "%s"', (message, sentence) => {
  expect(friendly(new Error(message))).toBe(sentence)
})

// The path makes the whole message count as Chinese, so it would be quoted in full if the disk
// error were not asked about first.
test('a file that another program holds is said in our words, whatever its path', () => {
  const error = Object.assign(new Error("EBUSY: resource busy, open 'C:\\\\小满\\\\a.jpg'"), {
    code: 'EBUSY',
  })
  expect(friendly(error)).toBe('文件正被别的程序打开，请先关掉它再试')
})

test.each([
  ['已经绑了 4 位家长', '已经绑了 4 位家长'],
  ['Function instance has crashed', '请稍后再试'],
  [undefined, '请稍后再试'],
])('the reason "%s" reaches the family as "%s"', (error, sentence) => {
  expect(refusalOf({ ok: false, error }, '请稍后再试')).toBe(sentence)
})

// ECONNRESET stands here with both results: the code alone doesn't decide, the words "before
// secure TLS" in the message do.
test.each([
  ['ENOTFOUND', 'getaddrinfo ENOTFOUND parents.example', false],
  ['ENETDOWN', 'connect ENETDOWN', false],
  // The login page of a hotel stands in the place of the service.
  ['DEPTH_ZERO_SELF_SIGNED_CERT', 'self-signed certificate', false],
  ['UNABLE_TO_VERIFY_LEAF_SIGNATURE', 'unable to verify the first certificate', false],
  ['ERR_TLS_CERT_ALTNAME_INVALID', "Hostname/IP does not match certificate's altnames", false],
  ['ERR_SSL_WRONG_VERSION_NUMBER', 'wrong version number', false],
  ['ERR_SSL_TLSV1_ALERT_PROTOCOL_VERSION', 'tlsv1 alert protocol version', false],
  ['ECONNRESET', 'Client network socket disconnected before secure TLS connection was established', false],
  ['ECONNRESET', 'read ECONNRESET', true],
  ['UND_ERR_SOCKET', 'other side closed', true],
  ['UND_ERR_HEADERS_TIMEOUT', 'Headers Timeout Error', true],
])('a request that fails with %s, "%s", may have arrived: %s', (code, message, expected) => {
  // Node's fetch hides the network error in the cause, and that is where neverArrived looks for
  // code and message.
  const cause = Object.assign(new Error(message), { code })
  expect(mayHaveArrived(new TypeError('fetch failed', { cause }))).toBe(expected)
})
