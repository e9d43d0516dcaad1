import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { build, type Plugin, type ResolvedConfig } from 'vite'

const NAMED_FILES = /^(index\.html|registerSW\.js|background\.js|manifest\.webmanifest|.+\.(svg|png))$/

/** Adds the service worker to a build, with the list of the files that it keeps for days without a network. */
export function serviceWorker(): Plugin {
  let config: ResolvedConfig
  return {
    name: 'service-worker',
    apply: 'build',
    configResolved(resolved) {
      config = resolved
    },
    transformIndexHtml: () => [{ tag: 'script', attrs: { src: '/registerSW.js', defer: true }, injectTo: 'head' }],
    async writeBundle() {
      const outDir = resolve(config.root, config.build.outDir)
      await build({
        configFile: false,
        publicDir: false,
        logLevel: 'warn',
        define: { PRECACHED_FILES: JSON.stringify(listFiles(outDir)) },
        build: {
          outDir,
          emptyOutDir: false,
          target: config.build.target,
          rolldownOptions: {
            input: resolve(config.root, 'src/serviceWorker.ts'),
            output: { format: 'iife', entryFileNames: 'sw.js' },
          },
        },
      })
    },
  }
}

/** The names under assets/ change with their contents; the other files need a revision. */
function listFiles(outDir: string): { url: string; revision: string | null }[] {
  const assets = readdirSync(resolve(outDir, 'assets')).map((name) => ({ url: `/assets/${name}`, revision: null }))
  const named = readdirSync(outDir)
    .filter((name) => NAMED_FILES.test(name))
    .map((name) => ({ url: `/${name}`, revision: hashFile(resolve(outDir, name)) }))
  return [...assets, ...named]
}

function hashFile(path: string): string {
  return createHash('md5').update(readFileSync(path)).digest('hex')
}
