import { builtinEnvironments, type Environment } from 'vitest/runtime'

// A browser's document and storage, but Node's own network: the tests talk to a real server.
const NETWORK = [
  'fetch',
  'Headers',
  'Request',
  'Response',
  'FormData',
  'Blob',
  'File',
  'AbortController',
  'AbortSignal',
  'URL',
  'URLSearchParams',
  'ReadableStream',
  'TextEncoder',
  'TextDecoder',
] as const

const environment: Environment = {
  name: 'browser-with-network',
  viteEnvironment: 'client',
  async setup(global, options) {
    const network = Object.fromEntries(NETWORK.map((name) => [name, global[name]]))
    const browser = await builtinEnvironments['happy-dom'].setup(global, options)
    // Its animations end in errors; the app leaves them out for people who want less motion.
    global.happyDOM.settings.device.prefersReducedMotion = 'reduce'
    // A desktop: on smaller screens filters wait behind a button.
    global.happyDOM.setViewport({ width: 1440, height: 900 })
    for (const [name, value] of Object.entries(network)) {
      Object.defineProperty(global, name, { value, writable: true, configurable: true })
    }
    return browser
  },
}

export default environment
