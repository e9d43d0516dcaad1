import { createHash } from 'node:crypto'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { nameHomeChunk } from './scripts/homeChunks.ts'
import { serviceWorker } from './scripts/serviceWorkerPlugin.ts'

export default defineConfig(({ mode }) => ({
  plugins: [react(), tailwindcss(), preloadSignIn(), scriptPolicy(), serviceWorker()],
  server: { port: 5173, strictPort: true, watch: { ignored: ['**/.local/**'] } },
  build: {
    target: 'es2022',
    // The other pages serve development and the browser tests; no release carries them.
    rolldownOptions: {
      // Phones fetch all files of a release in the background. This one, by far the largest, is the same in most.
      output: {
        codeSplitting: {
          includeDependenciesRecursively: false,
          groups: [
            // Before any other code: what is read from storage while the app loads must not fail.
            { name: 'storage', test: /config\/storageFallback/, priority: 2 },
            { name: 'mapLibrary', test: /mapbox-gl\/dist\/esm\/(core|shared|mapbox-gl)\.js$/ },
            // Left to itself, the code of the first screen falls into twenty small files, which compress worse.
            ...(mode === 'e2e'
              ? []
              : [
                  { name: 'start', tags: ['$initial' as const], priority: 1 },
                  { name: nameHomeChunk },
                  {
                    name: 'icons',
                    test: /lucide-react\/.*\/icons\//,
                    entriesAware: true,
                    entriesAwareMergeThreshold: 6000,
                  },
                ]),
          ],
        },
      },
      input:
        mode === 'e2e'
          ? [
              'index.html',
              'kit.html',
              'e2e/offline.html',
              'e2e/media.html',
              'e2e/report.html',
              'e2e/tour.html',
              'e2e/maps.html',
              'e2e/fieldTools.html',
              'e2e/patrol.html',
            ]
          : ['index.html'],
    },
  },
}))

/** Pages run the release's own scripts alone, whatever text or address comes in from outside. Maps start workers by blob. */
function scriptPolicy(): Plugin {
  return {
    name: 'script-policy',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(page) {
        const own = Array.from(page.matchAll(/<script>(.*?)<\/script>/gs), ([, script = '']) => {
          return `'sha256-${createHash('sha256').update(script).digest('base64')}'`
        })
        const sources = ["'self'", "'wasm-unsafe-eval'", ...own].join(' ')
        const content = `script-src ${sources}; worker-src 'self' blob:; object-src 'none'; base-uri 'self'`
        return [{ tag: 'meta', attrs: { 'http-equiv': 'Content-Security-Policy', content }, injectTo: 'head-prepend' }]
      },
    },
  }
}

/** Whoever is signed out begins at the sign-in screen: its code arrives together with the entry's, not after it. */
function preloadSignIn(): Plugin {
  return {
    name: 'preload-sign-in',
    transformIndexHtml: {
      order: 'post',
      handler(_page, { bundle = {} }) {
        const screen = Object.values(bundle).find((file) => file.type === 'chunk' && file.name === 'AuthScreen')
        if (screen?.type !== 'chunk') return
        const files = new Set([screen.fileName])
        for (const name of files) {
          const file = bundle[name]
          if (file?.type === 'chunk') for (const imported of file.imports) files.add(imported)
        }
        const styles = [...(screen.viteMetadata?.importedCss ?? [])].map((file) => ({
          rel: 'stylesheet',
          href: `/${file}`,
        }))
        const links = styles.map((attrs) => ({
          tag: 'link',
          attrs: { ...attrs, crossorigin: true },
          injectTo: 'head' as const,
        }))
        return [{ tag: 'script', children: preloadUnlessSignedIn([...files]), injectTo: 'head' }, ...links]
      },
    },
  }
}

function preloadUnlessSignedIn(files: string[]): string {
  const link = "Object.assign(document.createElement('link'),{rel:'modulepreload',crossOrigin:'',href:'/'+file})"
  return `try{if(!localStorage.getItem('tq_user'))for(const file of ${JSON.stringify(files)})document.head.append(${link})}catch{}`
}
