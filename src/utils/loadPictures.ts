import { wait } from './wait'

const LIMIT_MS = 20_000

/** Before printing: a picture that waits to come into sight would be an empty frame on paper. Some may fail or take too long. */
export async function loadPictures({ images }: Document): Promise<void> {
  const loads = [...images].map((image) => {
    image.loading = 'eager'
    return image.complete || new Promise((resolve) => (image.onload = image.onerror = resolve))
  })
  await Promise.race([Promise.all(loads), wait(LIMIT_MS)])
}
