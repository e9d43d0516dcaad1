// `npm start`: the local backend and the app, until Ctrl+C. Further words go to the backend (`npm start -- --reset`).
import { spawn } from 'node:child_process'

const backend = start('node', ['--import', 'tsx', 'local-backend/start.ts', '--seed', ...process.argv.slice(2)])
const app = start('node', ['node_modules/vite/bin/vite.js'])

for (const child of [backend, app]) {
  child.on('exit', (code) => {
    process.exitCode ||= code ?? 0
    stop()
  })
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop)

function stop() {
  backend.kill()
  app.kill()
}

function start(command, parameters) {
  return spawn(command, parameters, { stdio: 'inherit' })
}
