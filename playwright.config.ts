import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

// Ports of their own, so that the tests run beside a started app. E2E_PORT moves them beside another test run.
const APP_PORT = Number(process.env.E2E_PORT ?? 4273)
const MOCK_APP_PORT = APP_PORT + 1
const BACKEND_PORT = APP_PORT + 2
const RUN = process.env.E2E_PORT ? `-${APP_PORT}` : ''

export const APP_URL = `http://localhost:${APP_PORT}`
export const BACKEND_URL = `http://127.0.0.1:${BACKEND_PORT}`
/** The same app built without backend settings. */
export const MOCK_APP_URL = `http://localhost:${MOCK_APP_PORT}`
/** New accounts with an address there must confirm it. */
export const CONFIRMING_DOMAIN = 'confirm.test'

export default defineConfig({
  testDir: 'e2e',
  outputDir: `.local/test-results${RUN}`,
  fullyParallel: true,
  workers: 4,
  retries: process.env.CI ? 1 : 0,
  reporter: [['list'], ['json', { outputFile: `.local/playwright${RUN}.json` }]],
  // A busy machine is slow, and draws maps slowest of all.
  timeout: 120_000,
  expect: { timeout: 15_000 },
  use: {
    baseURL: APP_URL,
    // A service worker would answer in place of the tests' own routes; its test allows it.
    serviceWorkers: 'block',
    launchOptions: {
      executablePath: findChromium() ?? undefined,
      args: ['--disable-quic', '--disable-background-networking', '--disable-component-update', '--disable-sync'],
    },
    // It costs a quarter of each test's time. To look at a failure: `--trace on`.
    trace: 'on-first-retry',
  },
  webServer: [
    {
      command: `node --import tsx local-backend/start.ts --memory --seed --port ${BACKEND_PORT}`,
      port: BACKEND_PORT,
      env: { APP_URL, AUTH_CONFIRM_EMAIL: CONFIRMING_DOMAIN },
      timeout: 120_000,
    },
    {
      command: `npx vite build --mode e2e --outDir .local/dist-e2e${RUN} && npx vite preview --outDir .local/dist-e2e${RUN} --port ${APP_PORT} --strictPort --bypass-lock`,
      env: { VITE_BACKEND_URL: BACKEND_URL },
      port: APP_PORT,
      timeout: 120_000,
    },
    {
      command: `npx vite build --outDir .local/dist-mock${RUN} && npx vite preview --outDir .local/dist-mock${RUN} --port ${MOCK_APP_PORT} --strictPort --bypass-lock`,
      port: MOCK_APP_PORT,
      timeout: 120_000,
    },
  ],
})
