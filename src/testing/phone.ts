/**
 * The phone shell around a test: the plugins' own code runs and talks to a bridge that notes every call, answers as
 * told and raises events. Enter it before the app loads a plugin.
 */

type Answer = unknown | Error | ((options: never) => unknown)

interface Listener {
  event: string
  hear: (data: unknown) => void
}

const METHODS: Record<string, string[]> = {
  App: ['removeAllListeners'],
  CapacitorBackgroundRunner: ['dispatchEvent'],
  CapacitorNfc: ['getStatus', 'showSettings', 'startScanning', 'stopScanning', 'write'],
  Camera: ['checkPermissions', 'requestPermissions', 'getPhoto'],
  Geolocation: ['checkPermissions', 'requestPermissions', 'getCurrentPosition'],
  LocalNotifications: [
    'checkPermissions',
    'requestPermissions',
    'checkExactNotificationSetting',
    'schedule',
    'cancel',
    'removeDeliveredNotificationsById',
    'createChannel',
  ],
  PushNotifications: [
    'checkPermissions',
    'requestPermissions',
    'register',
    'unregister',
    'removeAllDeliveredNotifications',
    'createChannel',
  ],
  SystemBars: ['setStyle'],
}

export class Phone {
  /** "PushNotifications.register" and its options, in order. */
  readonly calls: [method: string, options: unknown][] = []
  private readonly answers = new Map<string, Answer>()
  private readonly listeners = new Map<string, Listener>()

  constructor() {
    const { Capacitor = {} } = globalThis as { Capacitor?: Record<string, unknown> }
    const bridge = {
      PluginHeaders: Object.entries(METHODS).map(([name, methods]) => ({
        name,
        methods: [
          ...methods.map((method) => ({ name: method, rtype: 'promise' })),
          { name: 'addListener', rtype: 'callback' },
          { name: 'removeListener' },
        ],
      })),
      nativePromise: (plugin: string, method: string, options: unknown) => this.take(`${plugin}.${method}`, options),
      nativeCallback: async (_: string, method: string, options: never, hear: Listener['hear']) =>
        method === 'addListener' ? this.addListener(options, hear) : this.removeListener(options),
    }
    // The plugins' shared code keeps the object that it finds, and knows a phone by its name for the bridge.
    Object.assign(Capacitor, { isNativePlatform: () => 'androidBridge' in globalThis }, Capacitor, bridge)
    Object.assign(globalThis, { Capacitor, androidBridge: {} })
  }

  /** A value, an error to fail with, or a function of the call's options. */
  answer(method: string, answer: Answer): void {
    this.answers.set(method, answer)
  }

  emit(event: string, data: unknown): void {
    for (const listener of this.listeners.values()) if (listener.event === event) listener.hear(data)
  }

  listCalls(method: string): unknown[] {
    return this.calls.filter(([called]) => called === method).map(([, options]) => options)
  }

  listHeardEvents(): string[] {
    return [...this.listeners.values()].map(({ event }) => event)
  }

  leave(): void {
    Reflect.deleteProperty(globalThis, 'androidBridge')
  }

  private async take(method: string, options: unknown): Promise<unknown> {
    this.calls.push([method, options])
    const answer = this.answers.get(method)
    if (answer instanceof Error) throw answer
    return typeof answer === 'function' ? answer(options) : answer
  }

  private addListener({ eventName }: { eventName: string }, hear: Listener['hear']): string {
    const id = crypto.randomUUID()
    this.listeners.set(id, { event: eventName, hear })
    return id
  }

  private removeListener({ callbackId }: { callbackId: string }): void {
    this.listeners.delete(callbackId)
  }
}
