export function wait(durationMs: number): Promise<void> {
  return new Promise((done) => setTimeout(done, durationMs))
}
