// Runs before `npm start` and `npm test`: brings what a fresh clone lacks. Plain Node, since nothing is installed yet.
//   node scripts/setup.mjs             packages
//   node scripts/setup.mjs --browser   packages and a Chromium for the browser tests
import { execFileSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { findChromium } from './chromium.mjs'

const run = (command, ...parameters) => execFileSync(command, parameters, { stdio: 'inherit' })

if (!packagesAreCurrent()) run('npm', 'ci', '--no-audit', '--no-fund')
if (process.argv.includes('--browser') && !findChromium()) installChromium()

/** npm writes this file at the end of every installation. */
function packagesAreCurrent() {
  const marker = 'node_modules/.package-lock.json'
  return existsSync(marker) && statSync(marker).mtimeMs >= statSync('package-lock.json').mtimeMs
}

function installChromium() {
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    try {
      run('apt-get', 'update', '-qq')
      run('apt-get', 'install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-liberation')
      return
    } catch {
      console.warn('apt could not install Chromium; trying the browser that Playwright downloads')
    }
  }
  run('npx', 'playwright', 'install', 'chromium')
}
