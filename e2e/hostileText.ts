/** Text that turns into markup, a script, a request or a formula wherever it is not treated as text. */
import { type BrowserContext, expect, type Page } from '@playwright/test'
import { NEW_PASSWORD } from './app.ts'

/** Without a scheme, so that mails' readers do not take it for their link. */
const ELSEWHERE = '//elsewhere.test'
/** Begins with wildcards and separators of searches; short enough for a name. */
const MARKUP = `%_,\\"'><img data-hostile src=${ELSEWHERE}></script><script data-hostile></script>![p](${ELSEWHERE})[l](javascript:0)`

/** The id comes first, so that a list that cuts the text still shows it. */
export const hostile = (id: string) => `=${id}${MARKUP}`

/** Fills every empty or filled text field in sight, each with what its kind takes. */
export async function fillAll(scope: Page | ReturnType<Page['getByRole']>, id: string): Promise<void> {
  const fields = scope.locator('input, textarea').filter({ visible: true })
  await fields.first().waitFor()
  for (const field of await fields.all()) {
    const kind = await field.evaluate((element: HTMLInputElement) => (element.readOnly ? 'readonly' : element.type))
    const values: Record<string, string> = {
      text: hostile(id),
      textarea: hostile(id),
      search: hostile(id),
      email: `${id}@hostile.test`,
      tel: '5551234567',
      password: NEW_PASSWORD,
    }
    if (values[kind] && (await field.isEnabled())) await field.fill(values[kind])
  }
}

/** Collects what the context asks of other hosts; call the result to look at a page. */
export function watch(context: BrowserContext): (page: Page, place: string) => Promise<void> {
  const requests: string[] = []
  context.on('request', (request) => {
    if (request.url().includes(ELSEWHERE)) requests.push(request.url())
  })
  return async (page, place) => {
    const markup = page.locator(`[data-hostile], [src*="${ELSEWHERE}"], [href^="javascript:" i]`)
    await expect.soft(markup, `${place}: text became markup`).toHaveCount(0)
    expect.soft(requests.splice(0), `${place}: fetched from elsewhere`).toEqual([])
  }
}
