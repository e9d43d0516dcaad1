import { createHash } from 'node:crypto'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin, type Rolldown } from 'vite'
import { nameHomeChunk } from './scripts/homeChunks.ts'
import { serviceWorker } from './scripts/serviceWorkerPlugin.ts'

export default defineConfig(({ mode }) => ({
  plugins: [react(), tailwindcss(), preloadFirstScreen(), readAhead(), contentPolicy(), serviceWorker()],
  // Only a worker uses it: found at the first scan, it would load the page anew under the officer's hands.
  optimizeDeps: { include: ['zxing-wasm/reader'] },
  server: { port: 5173, strictPort: true, watch: { ignored: ['**/.local/**', '**/android/**', '**/ios/**'] } },
  build: {
    target: 'es2022',
    rolldownOptions: {
      output: {
        // The name of a shared chunk lists all that share it, and is written in each of them.
        chunkFileNames: ({ name }) => `assets/${name.split('~')[0]}-[hash].js`,
        codeSplitting: {
          includeDependenciesRecursively: false,
          groups: [
            // Before any other code: what is read from storage while the app loads must not fail.
            { name: 'storage', test: /config\/storageFallback/, priority: 2 },
            // Phones fetch all files of a release in the background. This one, by far the largest, is the same in most.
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
      // The other pages serve development and the browser tests; no release carries them.
      input: mode === 'e2e' ? ['index.html', 'kit.html', 'e2e/part.html'] : ['index.html'],
    },
  },
}))

/**
 * Pages run the release's own scripts alone, whatever text or address comes in from outside, and show pictures and videos
 * of the backend and the maps alone: any other host would learn who looks at a record. Maps start workers by blob.
 */
function contentPolicy(): Plugin {
  let mediaHosts = ''
  return {
    name: 'content-policy',
    apply: 'build',
    configResolved({ env }) {
      mediaHosts = listBackendHosts(env).join(' ')
    },
    transformIndexHtml: {
      order: 'post',
      handler(page) {
        const own = Array.from(page.matchAll(/<script>(.*?)<\/script>/gs), ([, script = '']) => {
          return `'sha256-${createHash('sha256').update(script).digest('base64')}'`
        })
        const sources = ["'self'", "'wasm-unsafe-eval'", ...own].join(' ')
        const media = `'self' data: blob: https://api.mapbox.com ${mediaHosts}`
        const content = `script-src ${sources}; worker-src 'self' blob:; img-src ${media}; media-src ${media}; object-src 'none'; base-uri 'self'`
        return [{ tag: 'meta', attrs: { 'http-equiv': 'Content-Security-Policy', content }, injectTo: 'head-prepend' }]
      },
    },
  }
}

/** The app talks to the host that its key names where the address setting is wrong. */
function listBackendHosts(env: Record<string, string>): string[] {
  const { VITE_BACKEND_URL: url, VITE_BACKEND_ANON_KEY: key = '' } = env
  const claims = JSON.parse(Buffer.from(key.split('.')[1] ?? '', 'base64url').toString() || '{}') as { ref?: string }
  const hosts = url ? [new URL(url).origin] : []
  return claims.ref
    ? [...hosts, `https://${claims.ref}.${env.VITE_BACKEND_PROJECT_HOST_SUFFIX || 'supabase.co'}`]
    : hosts
}

/** The code of the first screen arrives together with the entry's, not after it. Which one comes is known to the device. */
function preloadFirstScreen(): Plugin {
  return {
    name: 'preload-first-screen',
    transformIndexHtml: {
      order: 'post',
      handler(_page, { bundle }) {
        if (!bundle) return
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
        const find = (screen: string) => chunks.find(({ moduleIds }) => moduleIds.some((id) => id.endsWith(screen)))
        const [entry, home] = [find('/src/main.tsx'), find('/shell/DashboardShell.tsx')]
        const signIn = listWithImports(bundle, [entry, find('/auth/AuthScreen.tsx')])
        const shell = listWithImports(bundle, [entry, home])
        const patrol = listWithImports(bundle, [entry, home, find('/patrol/GuardView.tsx')])
        const signInStyles = chunks.flatMap(({ fileName, isEntry, viteMetadata }) =>
          signIn.includes(fileName) && !isEntry ? [...(viteMetadata?.importedCss ?? [])] : [],
        )
        const styles = signInStyles.map((file) => ({
          rel: 'stylesheet',
          href: `/${file}`,
        }))
        const links = styles.map((attrs) => ({
          tag: 'link',
          attrs: { ...attrs, crossorigin: true },
          injectTo: 'head' as const,
        }))
        // Before the style sheet, which a script below it would wait for.
        return [
          { tag: 'script', children: preloadByStorage(signIn, shell, patrol), injectTo: 'head-prepend' },
          ...links,
        ]
      },
    },
  }
}

/**
 * Nearly all code of a start runs at once. With this mark, browsers read it in the background while it arrives, not function
 * by function while the page is drawn: a fifth less work until a phone is of use.
 */
function readAhead(): Plugin {
  return {
    name: 'read-ahead',
    generateBundle: {
      // Only in a file's first line does it count.
      order: 'post',
      handler(_options, bundle) {
        for (const file of Object.values(bundle)) {
          if (file.type === 'chunk' && (file.isEntry || /^(home|common)/.test(file.name))) {
            file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
          }
        }
      },
    },
  }
}

function listWithImports(bundle: Rolldown.OutputBundle, chunks: (Rolldown.OutputChunk | undefined)[]): string[] {
  const files = new Set(chunks.flatMap((chunk) => chunk?.fileName ?? []))
  for (const name of files) {
    const file = bundle[name]
    if (file?.type === 'chunk') for (const imported of file.imports) files.add(imported)
  }
  return [...files]
}

function preloadByStorage(signIn: string[], shell: string[], patrol: string[]): string {
  const [signedOut, signedIn, onPatrol] = [signIn, shell, patrol].map((files) => JSON.stringify(files))
  const files = `!has('tq_user')?${signedOut}:has('tq_active_site')?${onPatrol}:${signedIn}`
  const link = "Object.assign(document.createElement('link'),{rel:'modulepreload',crossOrigin:'',href:'/'+file})"
  return `try{const has=(key)=>localStorage.getItem(key)!==null;for(const file of ${files})document.head.append(${link})}catch{}`
}
