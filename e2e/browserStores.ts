import type { Page } from '@playwright/test'

/** Where work waits that its author has not sent yet. */
const UNSENT_WORK =
  /^(localStorage tq_offline_|tq_offline |tq_offline_logs |tq_waiting_media |tq_pending_shift_reports )/

/** Every place in which the browser holds one of the texts, apart from unsent work: "localStorage tq_user: Ada". */
export async function findTraces(page: Page, texts: string[]): Promise<string[]> {
  const stores = await page.evaluate(readStores)
  return Object.entries(stores).flatMap(([place, content]) =>
    UNSENT_WORK.test(`${place} `)
      ? []
      : texts.filter((text) => content.includes(text)).map((text) => `${place}: ${text}`),
  )
}

/** Runs in the page. */
async function readStores(): Promise<Record<string, string>> {
  const stores: Record<string, string> = {}
  for (const [name, storage] of Object.entries({ localStorage, sessionStorage })) {
    for (const [key, value] of Object.entries(storage)) stores[`${name} ${key}`] = key + reveal(String(value))
  }
  for (const { name = '' } of await indexedDB.databases()) stores[name] = JSON.stringify(await readDatabase(name))
  for (const name of await caches.keys()) {
    const cache = await caches.open(name)
    // The app's own files name nobody.
    const requests = (await cache.keys()).filter(({ url }) => !url.startsWith(location.origin))
    const contents = requests.map(async (request) => request.url + (await (await cache.match(request))?.text()))
    stores[`cache ${name}`] = (await Promise.all(contents)).join()
  }
  stores.page = document.title + document.body.textContent + document.cookie
  return stores

  function readDatabase(name: string): Promise<unknown[]> {
    return new Promise((done, fail) => {
      const opening = indexedDB.open(name)
      opening.onerror = () => fail(opening.error)
      opening.onsuccess = async () => {
        const database = opening.result
        const reading = [...database.objectStoreNames].map(
          (store) =>
            new Promise((read) => {
              const request = database.transaction(store).objectStore(store).getAll()
              request.onsuccess = () => read(request.result)
            }),
        )
        done(await Promise.all(reading))
        database.close()
      }
    })
  }

  /** The record of the person is stored so that it cannot be read at a glance. */
  function reveal(value: string): string {
    const key = localStorage.getItem('tq_km') ?? ''
    if (!value.startsWith('ob1:') || !key) return value
    const code = (text: string, index: number) => text.charCodeAt(index % text.length)
    return [...atob(value.slice(4))]
      .map((sign, index) => String.fromCharCode(sign.charCodeAt(0) ^ code(key, index)))
      .join('')
  }
}
