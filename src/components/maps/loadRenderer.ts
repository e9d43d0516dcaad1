export type Renderer = typeof import('./renderer')

let isPrewarmed = false

/** The map library is large: it arrives with the first map. */
export function loadRenderer(): Promise<Renderer> {
  return import('./renderer')
}

/** Starts the renderer's worker ahead of a map that will open soon; once for each page. */
export function prewarmRenderer({ prewarm }: Renderer): void {
  if (isPrewarmed) return
  isPrewarmed = true
  try {
    prewarm()
  } catch {
    // The map starts its worker itself then.
  }
}

/** A worker whose script broke off on its way would be kept, and leave all later maps empty. */
export function dropPrewarmedWorker({ clearPrewarmedResources }: Renderer): void {
  isPrewarmed = false
  clearPrewarmedResources()
}
