/** What every screen must hold to; each check answers with its findings, so that one run names them all. */
import type { Page } from '@playwright/test'
import axe from 'axe-core'

const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']

export async function findBarriers(page: Page, part = 'html'): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source)
  return page.evaluate(
    async ([selector, runOnly]) => {
      const { violations } = await (window as unknown as { axe: typeof axe }).axe.run(selector, {
        runOnly,
        resultTypes: ['violations'],
      })
      return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
    },
    [part, RULES] as const,
  )
}

/** What scrolls sideways without being a strip made for it, and texts that end with the screen. */
export async function findSidewaysText(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const isShown = (element: Element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    const name = (element: Element) => (element.textContent ?? '').trim().slice(0, 60)
    const isStrip = (element: Element) => getComputedStyle(element).scrollbarWidth === 'none'
    const canScroll = (element: Element) =>
      /auto|scroll/.test(getComputedStyle(element).overflowX) && element.scrollWidth > element.clientWidth + 1
    const isCut = (element: Element) => {
      const { left, right, width } = element.getBoundingClientRect()
      const hasText = [...element.childNodes].some((node) => node instanceof Text && node.data.trim())
      if (!hasText || width <= 1 || left >= innerWidth || right <= innerWidth + 1) return false
      for (let part = element.parentElement; part; part = part.parentElement) if (canScroll(part)) return false
      return true
    }
    const elements = [...document.querySelectorAll('body, body *:not(input, textarea)')].filter(isShown)
    const scrolling = elements.filter((element) => canScroll(element) && !isStrip(element))
    const { scrollWidth, clientWidth } = document.documentElement
    return [
      ...(scrollWidth > clientWidth ? ['the page scrolls sideways'] : []),
      ...scrolling.map((element) => `scrolls sideways: ${name(element)}`),
      ...elements.filter(isCut).map((element) => `ends with the screen: ${name(element)}`),
    ]
  })
}

/** Texts of several lines that run into each other. */
export async function findCrowdedLines(page: Page): Promise<string[]> {
  return page.evaluate(() =>
    [...document.querySelectorAll('body *')].flatMap((element) => {
      const text = [...element.childNodes].find((node) => node instanceof Text && node.data.trim())
      if (!text || !element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return []
      const { lineHeight, fontSize } = getComputedStyle(element)
      const linePx = Number.parseFloat(lineHeight)
      const isCrowded = linePx < Number.parseFloat(fontSize) && element.getBoundingClientRect().height > 1.5 * linePx
      return isCrowded ? [`lines too close: ${text.textContent?.trim().slice(0, 60)}`] : []
    }),
  )
}

/** Controls under this size. Links within a text are as high as its lines, and a choice can be pressed on its label. */
export async function findSmallControls(page: Page, leastPx: number): Promise<string[]> {
  return page.evaluate((least) => {
    const dialogs = [...document.querySelectorAll('[role=dialog], [role=alertdialog]')]
    const top = dialogs.findLast((dialog) => dialog.checkVisibility()) ?? document.body
    const controls = top.querySelectorAll(
      'button, a[href], input, select, textarea, summary, [role=slider], [role=button]',
    )
    return [...controls].flatMap((control) => {
      const isInText = control.tagName === 'A' && getComputedStyle(control).display === 'inline'
      const isShown = control.checkVisibility({ opacityProperty: true, visibilityProperty: true })
      if (isInText || !isShown || control.matches(':disabled')) return []
      const area = control.matches('input') ? (control.closest('label') ?? control) : control
      const { width, height } = area.getBoundingClientRect()
      // Whatever lies over the control takes presses for it.
      const halo = getComputedStyle(control, '::after')
      const hasHalo = halo.position === 'absolute' && halo.content !== 'none'
      const grow = (size: number, haloSize: string) => Math.max(size, hasHalo ? Number.parseFloat(haloSize) || 0 : 0)
      // Hidden fields have another control of their own.
      const isHidden = width <= 1 || height <= 1
      if (isHidden || Math.min(grow(width, halo.width), grow(height, halo.height)) > least - 0.5) return []
      return [
        `${Math.round(width)} x ${Math.round(height)} px: ${control.getAttribute('aria-label') ?? control.outerHTML.slice(0, 100)}`,
      ]
    })
  }, leastPx)
}
