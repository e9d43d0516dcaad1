export class Logger {
  readonly prefix: string
  readonly isProd = isProductionBuild()

  constructor(tag: string) {
    this.prefix = tag ? `[${tag}]` : ''
  }

  debug(...values: unknown[]): void {
    if (!this.isProd) console.log(this.prefix, ...values)
  }

  info(...values: unknown[]): void {
    if (!this.isProd) console.log(this.prefix, ...values)
  }

  warn(...values: unknown[]): void {
    console.warn(this.prefix, ...values)
  }

  error(...values: unknown[]): void {
    console.error(this.prefix, ...values)
  }
}

export function createLogger(tag: string): Logger {
  return new Logger(tag)
}

/** Every build is a production build: debug and info lines never show. */
export function isProductionBuild(): boolean {
  return true
}

/** Screens do their live backend reads and writes only while this holds. */
export function isLiveMode(): boolean {
  return true
}
