import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

// Tests of these rooms talk to a real backend, one for each test file; see src/testing/backend.ts.
const withBackend = [
  'src/services/**/*.test.ts',
  'src/providers/**/*.test.{ts,tsx}',
  'src/controllers/patrol/**/*.test.{ts,tsx}',
  'src/components/fieldTools/**/*.test.tsx',
  'src/components/patrol/PendingHandoffBanner.test.tsx',
  'src/components/reports/shift/**/*.test.tsx',
  'src/components/sites/form/**/*.test.tsx',
  'src/components/command/centre/readCommandCenter.test.ts',
  'src/components/personnel/card/**/*.test.tsx',
  'src/testing/**/*.test.ts',
  'supabase/**/*.test.ts',
]

export default defineConfig({
  plugins: [react()],
  test: {
    silent: 'passed-only',
    // A page's timers, writes and loads go on for a moment after its test, when the page is gone. Names that are nowhere
    // defined are found by the types.
    onUnhandledError: ({ message }) => !/^\w+ is not defined$|after the environment was torn down/.test(message ?? ''),
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}'],
          exclude: withBackend,
          environment: './src/testing/environment.ts',
          setupFiles: ['src/testing/patience.ts'],
          testTimeout: 20_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'backend',
          include: withBackend,
          environment: './src/testing/environment.ts',
          setupFiles: ['src/testing/patience.ts', 'src/testing/backend.ts'],
          testTimeout: 20_000,
          hookTimeout: 60_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'server',
          include: ['local-backend/**/*.test.ts', 'scripts/**/*.test.ts'],
          environment: 'node',
          testTimeout: 20_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
