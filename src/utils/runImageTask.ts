import { createLogger } from '../config/logger'
import { type ImageTaskCall, type ImageTasks, runTask } from './imageTasks'

const logger = createLogger('ImageValidation')

type Answer = { result: unknown; failure?: undefined } | { failure: string }

let worker: Worker | null = null
let lastTask: Promise<unknown> = Promise.resolve()

/**
 * Works on a picture without blocking the page. One picture at a time: each takes some fifty megabytes while it is
 * open, and phones have few to spare.
 */
export function runImageTask<Name extends keyof ImageTasks>(
  name: Name,
  ...parameters: Parameters<ImageTasks[Name]>
): ReturnType<ImageTasks[Name]> {
  const call: ImageTaskCall = { name, parameters }
  const task = lastTask.then(() => (canWorkApart() ? askWorker(call) : runTask(call)))
  lastTask = task.catch(() => {})
  return task as ReturnType<ImageTasks[Name]>
}

function canWorkApart(): boolean {
  return typeof Worker !== 'undefined' && typeof OffscreenCanvas !== 'undefined'
}

async function askWorker(call: ImageTaskCall): Promise<unknown> {
  worker ??= new Worker(new URL('./imageWorker.ts', import.meta.url), { type: 'module' })
  const answer = await send(worker, call)
  if (!answer) {
    // Its script cannot be loaded any more, or the device took its memory away.
    logger.warn('The picture worker failed; working on the page instead')
    worker.terminate()
    worker = null
    return runTask(call)
  }
  if (answer.failure !== undefined) throw new Error(answer.failure)
  return answer.result
}

function send(to: Worker, call: ImageTaskCall): Promise<Answer | null> {
  return new Promise((done) => {
    to.onmessage = ({ data }: MessageEvent<Answer>) => done(data)
    to.onerror = () => done(null)
    to.postMessage(call)
  })
}
