import { getErrorMessage } from './errors'
import { type ImageTaskCall, runTask } from './imageTasks'

self.onmessage = async ({ data }: MessageEvent<ImageTaskCall>) => {
  try {
    self.postMessage({ result: await runTask(data) })
  } catch (error) {
    self.postMessage({ failure: getErrorMessage(error) })
  }
}
