// `npm test`: everything that must hold before a change lands. All steps run, the end tells which failed.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'

const VITEST_REPORT = '.local/vitest.json'
/** The tests that look at every screen expect the demo agency as it was: they get servers of their own. */
const ALONE_PORT = '4283'
const PLAYWRIGHT_REPORTS = ['.local/playwright.json', `.local/playwright-${ALONE_PORT}.json`]
/** On a busy build machine a test that ran out of time gets one more try, as the browser tests do. */
const RETRY = process.env.CI ? ['--retry=1'] : []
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

const failed = steps.filter(([name, command, parameters, settings]) => {
  console.log(`\n== ${name}`)
  const startedAt = Date.now()
  const { status } = spawnSync(command, parameters, {
    stdio: 'inherit',
    env: { ...process.env, ...settings },
  })
  console.log(`== ${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${Math.round((Date.now() - startedAt) / 1000)} s`)
  return status !== 0
})

const vitest = readReport(VITEST_REPORT)
let passedCount = vitest?.numPassedTests ?? 0
let failedCount = vitest?.numFailedTests ?? 0
for (const report of PLAYWRIGHT_REPORTS) {
  const { expected = 0, flaky = 0, unexpected = 0 } = readReport(report)?.stats ?? {}
  passedCount += expected + flaky
  failedCount += unexpected
}

if (failed.length > 0) console.log(`\nFailed: ${failed.map(([name]) => name).join(', ')}`)
console.log(`${passedCount} passed, ${failedCount} failed`)
process.exitCode = failed.length > 0 || passedCount === 0 ? 1 : 0

function readReport(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}
