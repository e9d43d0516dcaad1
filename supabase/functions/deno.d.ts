// The part of the runtime that the functions use; the local backend provides just this.
declare namespace Deno {
  function serve(handler: (request: Request) => Response | Promise<Response>): void
  const env: { get(name: string): string | undefined }
}
declare namespace EdgeRuntime {
  /** Keeps the function running after its answer. */
  function waitUntil(work: Promise<unknown>): void
}
