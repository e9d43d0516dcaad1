import { spawn } from 'node:child_process'
import { chromium } from '@playwright/test'
import { findChromium } from '../scripts/chromium.mjs'

/** A browser with a profile on disk that can be killed like an app on a phone. */
export async function startBrowser(profile: string) {
  const process_ = spawn(
    findChromium() ?? chromium.executablePath(),
    ['--headless=new', '--no-sandbox', '--remote-debugging-port=0', `--user-data-dir=${profile}`, 'about:blank'],
    { detached: true, stdio: ['ignore', 'ignore', 'pipe'] },
  )
  const address = await new Promise<string>((done) => {
    process_.stderr.on('data', (output) => {
      const found = String(output).match(/ws:\S+/)?.[0]
      if (found) done(found)
    })
  })
  const browser = await chromium.connectOverCDP(address)
  const context = browser.contexts()[0] ?? (await browser.newContext())
  return {
    page: await context.newPage(),
    async kill() {
      const ended = new Promise((done) => process_.once('exit', done))
      // The whole group: a browser is many processes.
      process.kill(-Number(process_.pid), 'SIGKILL')
      await ended
    },
  }
}
