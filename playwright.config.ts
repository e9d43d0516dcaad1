import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

// Ports of their own, so that the tests run beside a started app. .env.e2e names the backend's.
const APP_PORT = 4273
const MOCK_APP_PORT = 4274
const BACKEND_PORT = 54421

/** The same app built without backend settings. */
export const MOCK_APP_URL = `http://localhost:${MOCK_APP_PORT}`

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  fullyParallel: true,
  workers: 4,
  retries: process.env.CI ? 1 : 0,
  reporter: [['list'], ['json', { outputFile: '.local/playwright.json' }]],
  timeout: 60_000,
  use: {
    baseURL: `http://localhost:${APP_PORT}`,
    launchOptions: {
      executablePath: findChromium() ?? undefined,
      args: ['--disable-quic', '--disable-background-networking', '--disable-component-update', '--disable-sync'],
    },
    trace: 'retain-on-failure',
  },
  webServer: [
    {
      command: `node --import tsx local-backend/start.ts --memory --seed --port ${BACKEND_PORT}`,
      port: BACKEND_PORT,
      timeout: 120_000,
    },
    {
      command: `npx vite build --mode e2e --outDir .local/dist-e2e && npx vite preview --outDir .local/dist-e2e --port ${APP_PORT} --strictPort`,
      port: APP_PORT,
      timeout: 120_000,
    },
    {
      command: `npx vite build --outDir .local/dist-mock && npx vite preview --outDir .local/dist-mock --port ${MOCK_APP_PORT} --strictPort`,
      port: MOCK_APP_PORT,
      timeout: 120_000,
    },
  ],
})
