/** Keeps values until their time is over; beyond `maxEntries` the least recently used one goes first. */
export class ExpiringCache<Value> {
  private readonly entries = new Map<string, { value: Value; expiresAt: number }>()

  constructor(private readonly maxEntries = Number.POSITIVE_INFINITY) {}

  read(key: string): Value | undefined {
    const entry = this.entries.get(key)
    if (!entry) return undefined
    this.entries.delete(key)
    if (entry.expiresAt <= Date.now()) return undefined
    this.entries.set(key, entry)
    return entry.value
  }

  store(key: string, value: Value, expiresAt: number): void {
    const [oldest] = this.entries.keys()
    if (oldest !== undefined && this.entries.size >= this.maxEntries) this.entries.delete(oldest)
    this.entries.set(key, { value, expiresAt })
  }
}
