// `npm test`: everything that must hold before a change lands. All steps run, the end tells which failed.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'

const VITEST_REPORT = '.local/vitest.json'
/** The tests that look at every screen expect the demo agency as it was: they get servers of their own. */
const ALONE_PORT = '4283'
const PLAYWRIGHT_REPORTS = ['.local/playwright.json', `.local/playwright-${ALONE_PORT}.json`]
/** On a busy build machine a test that ran out of time gets one more try, as the browser tests do. */
const RETRY = process.env.CI ? ['--retry=1'] : []
/** Characters: the failures and the errors outside tests, which the tools list last. */
const SHOWN_END = 5000
const steps = [
  ['types', 'npx', ['tsc', '--noEmit']],
  ['lint', 'npx', ['biome', 'ci', '--error-on-warnings', '.']],
  [
    'unit and service tests',
    'npx',
    ['vitest', 'run', ...RETRY, '--reporter=default', '--reporter=json', `--outputFile.json=${VITEST_REPORT}`],
  ],
  ['build', 'npm', ['run', '--silent', 'build']],
  ['browser tests', 'npx', ['playwright', 'test', '--grep-invert', '@alone']],
  ['every screen', 'npx', ['playwright', 'test', '--grep', '@alone'], { E2E_PORT: ALONE_PORT }],
]

mkdirSync('.local', { recursive: true })
for (const report of [VITEST_REPORT, ...PLAYWRIGHT_REPORTS]) rmSync(report, { force: true })

const failed = []
for (const [name, command, parameters, settings] of steps) {
  console.log(`\n== ${name}`)
  const startedAt = Date.now()
  const step = spawn(command, parameters, {
    stdio: ['inherit', 'pipe', 'pipe'],
    env: { ...process.env, ...settings },
  })
  let end = ''
  for (const output of [step.stdout, step.stderr]) {
    output.setEncoding('utf8').on('data', (text) => {
      process.stdout.write(text)
      end = (end + text).slice(-SHOWN_END)
    })
  }
  const [status] = await once(step, 'close')
  console.log(`== ${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${Math.round((Date.now() - startedAt) / 1000)} s`)
  if (status !== 0) failed.push({ name, end })
}

const vitest = readReport(VITEST_REPORT)
let passedCount = vitest?.numPassedTests ?? 0
let failedCount = vitest?.numFailedTests ?? 0
for (const report of PLAYWRIGHT_REPORTS) {
  const { expected = 0, flaky = 0, unexpected = 0 } = readReport(report)?.stats ?? {}
  passedCount += expected + flaky
  failedCount += unexpected
}

// Whoever reads a log from its end finds the reason there, not a thousand lines up.
for (const { name, end } of failed) console.log(`\n== how "${name}" ended\n${end}`)
if (failed.length > 0) console.log(`\nFailed: ${failed.map(({ name }) => name).join(', ')}`)
console.log(`${passedCount} passed, ${failedCount} failed`)
process.exitCode = failed.length > 0 || passedCount === 0 ? 1 : 0

function readReport(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}
