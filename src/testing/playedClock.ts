/** Moves this process's clock, which then runs on from there: PGlite reads the time here, too. */
export function playTime(time: number): void {
  aheadMs = time - RealDate.now()
  globalThis.Date = PlayedDate
}

const RealDate = Date
let aheadMs = 0
const now = () => RealDate.now() + aheadMs

const PlayedDate = new Proxy(RealDate, {
  construct: (target, parts, caller) => Reflect.construct(target, parts.length > 0 ? parts : [now()], caller),
  apply: () => new RealDate(now()).toString(),
  get: (target, key) => (key === 'now' ? now : Reflect.get(target, key)),
})
