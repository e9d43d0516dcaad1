// `npm test`: everything that must hold before a change lands. All steps run, the end tells which failed.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'

const VITEST_REPORT = '.local/vitest.json'
const PLAYWRIGHT_REPORT = '.local/playwright.json'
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
  ['browser tests', 'npx', ['playwright', 'test']],
]

mkdirSync('.local', { recursive: true })
rmSync(VITEST_REPORT, { force: true })
rmSync(PLAYWRIGHT_REPORT, { force: true })

const failed = steps.filter(([name, command, parameters]) => {
  console.log(`\n== ${name}`)
  const startedAt = Date.now()
  const { status } = spawnSync(command, parameters, {
    stdio: 'inherit',
  })
  console.log(`== ${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${Math.round((Date.now() - startedAt) / 1000)} s`)
  return status !== 0
})

const vitest = readReport(VITEST_REPORT)
const browser = readReport(PLAYWRIGHT_REPORT)?.stats
const passedCount = (vitest?.numPassedTests ?? 0) + (browser?.expected ?? 0) + (browser?.flaky ?? 0)
const failedCount = (vitest?.numFailedTests ?? 0) + (browser?.unexpected ?? 0)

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
