import { NetworkError } from './errors'
import { wait } from './wait'

const LONGEST_WAIT_MS = 20_000

/**
 * For what a person waits for and a slow line may bring through without its answer: fails after 20 s with a sentence that
 * says so.
 */
export function limitWait<Result>(request: Promise<Result>, sentence: string): Promise<Result> {
  const timeUp = wait(LONGEST_WAIT_MS).then(() => {
    throw new NetworkError(`The server has not answered yet. ${sentence}`)
  })
  return Promise.race([request, timeUp])
}
