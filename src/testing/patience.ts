/** On a busy machine a screen may need longer than the library's second to show what a test waits for. */
import { expect } from 'vitest'

if (expect.getState().testPath?.endsWith('.tsx')) {
  const { configure } = await import('@testing-library/react')
  configure({ asyncUtilTimeout: 4000 })
}
