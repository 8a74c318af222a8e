// npm test: sets the machine up, then checks types, lint, format and every test.
// npm test -- word: only the tests whose files the word names.
import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join, relative } from 'node:path'
import { build } from './build.mjs'
import { ensurePackages } from './setup/packages.mjs'
import { BUILD, ROOT, say } from './setup/root.mjs'
import { ensureSystem } from './setup/system.mjs'

/** @typedef {{ status: string, fullName: string, failureMessages: string[] }} Assertion */

const started = Date.now()
await ensurePackages()
await ensureSystem()

const REPORTS = join(BUILD, 'test-reports')
rmSync(REPORTS, { recursive: true, force: true })
mkdirSync(REPORTS, { recursive: true })

/** @type {string[]} */
const problems = []

/** @param {string} name @param {number} since @param {boolean} ok @param {string} [output] */
function report(name, since, ok, output = '') {
  say(`${ok ? '✓' : '✗'} ${name}（${((Date.now() - since) / 1000).toFixed(1)} 秒）`)
  if (ok) return
  problems.push(name)
  if (output.trim()) say(output.trimEnd())
}

/**
 * Runs a tool of node_modules and shows its output only when it fails, or as it comes with `live`.
 * @param {string} name @param {string} file @param {string[]} args @param {boolean} [live]
 */
function run(name, file, args, live = false) {
  const since = Date.now()
  return new Promise((done) => {
    let output = ''
    const child = spawn(process.execPath, [join(ROOT, 'node_modules', file), ...args], {
      cwd: ROOT,
      stdio: ['ignore', live ? 'inherit' : 'pipe', live ? 'inherit' : 'pipe'],
    })
    child.stdout?.setEncoding('utf8').on('data', (text) => (output += text))
    child.stderr?.setEncoding('utf8').on('data', (text) => (output += text))
    child.once('error', (error) => (output += error.message))
    child.once('close', (code) => {
      report(name, since, code === 0, output)
      done(code === 0)
    })
  })
}

/** @param {string} name @param {string[]} projects @param {boolean} [live] */
const vitest = (name, projects, live) =>
  run(
    name,
    'vitest/vitest.mjs',
    [
      'run',
      ...projects.flatMap((project) => ['--project', project]),
      // Only failed tests show what they printed.
      '--silent=passed-only',
      `--reporter=${live ? 'default' : 'agent'}`,
      '--reporter=json',
      `--outputFile.json=${join(REPORTS, `${projects[0]}.json`)}`,
    ],
    live,
  )

async function buildOnce() {
  const since = Date.now()
  try {
    await build('host')
    report('构建', since, true)
    return true
  } catch (error) {
    report('构建', since, false, String(error))
    return false
  }
}

const words = process.argv.slice(2)
if (words.length)
  process.exit(
    (await buildOnce()) && (await run('测试', 'vitest/vitest.mjs', ['run', ...words], true)) ? 0 : 1,
  )

const tsc = 'typescript/bin/tsc'
const checks = Promise.all([
  run('类型：主进程与脚本', tsc, ['-p', '.']),
  run('类型：共用', tsc, ['-p', 'tsconfig.common.json']),
  run('类型：页面', tsc, ['-p', 'src']),
  run('代码规则', 'eslint/bin/eslint.js', ['.', '--max-warnings', '0']),
  run('格式', 'prettier/bin/prettier.cjs', ['--check', '--log-level', 'warn', '.']),
  vitest('安装包', ['package']),
])
const [built] = await Promise.all([buildOnce(), vitest('单元测试', ['unit', 'page'])])
// Real windows come after the unit tests: together they would keep each other waiting.
if (built) await vitest('窗口测试', ['app'], true)
await checks

const counts = { passed: 0, failed: 0, skipped: 0 }
/** Said once more at the end, which is all that a shortened log keeps. @type {string[]} */
const failures = []
for (const name of built ? ['unit', 'package', 'app'] : ['unit', 'package']) {
  try {
    const result = JSON.parse(readFileSync(join(REPORTS, `${name}.json`), 'utf8'))
    counts.passed += result.numPassedTests
    counts.failed += result.numFailedTests
    counts.skipped += result.numPendingTests + result.numTodoTests
    for (const file of result.testResults) {
      const failed = file.assertionResults.filter((/** @type {Assertion} */ test) => test.status === 'failed')
      // A file that can't be loaded has no tests.
      if (file.status === 'failed' && !failed.length)
        failures.push(`${relative(ROOT, file.name)}\n${file.message}`)
      for (const test of failed)
        failures.push(`${relative(ROOT, file.name)} › ${test.fullName}\n${test.failureMessages.join('\n')}`)
    }
  } catch {
    problems.push(`测试报告 ${name} 缺失`)
  }
}
for (const failure of failures.slice(0, 20)) say(`\n✗ ${failure.slice(0, 1500)}`)
const seconds = Math.round((Date.now() - started) / 1000)
say(
  problems.length
    ? `\n没有通过：${problems.join('、')}（共 ${seconds} 秒）`
    : `\n全部通过（共 ${seconds} 秒）`,
)
say(`${counts.passed} passed, ${counts.failed} failed${counts.skipped ? `, ${counts.skipped} skipped` : ''}`)
process.exitCode = problems.length ? 1 : 0
