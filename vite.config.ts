import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig(({ mode }) => ({
  plugins: [react(), tailwindcss()],
  server: { port: 5173, strictPort: true },
  build: {
    target: 'es2022',
    // The kit page serves development and the browser tests; no release carries it.
    rolldownOptions: { input: mode === 'e2e' ? ['index.html', 'kit.html'] : ['index.html'] },
  },
}))
