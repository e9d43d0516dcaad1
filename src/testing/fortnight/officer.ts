import type { IncidentSeverity } from '../../types/log'
import { DEMO_PASSWORD } from '../backend'
import { DAY, HOUR, type Person, START } from './agency'
import type { Officer as Hands } from './appPage'
import { Device, type Page } from './device'
import { coinWord, findWords, type Kind, type Ledger, type Shift } from './ledger'
import type { Office } from './office'
import { type Dice, type Life, waitFor } from './play'

const MINUTE = 60_000
const PHOTO =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='
const TOO_FAR = { verified: false, withinRange: false, distanceMeters: 120, gpsAccuracy: 8, message: 'Too far away' }

interface Phone {
  device: Device
  page: Page
  hands: Hands
}

/** One officer's fortnight: patrols on end at sites of several clients, with all that happens to a phone. */
export class Officer {
  phone!: Phone
  private shift: Shift | null = null

  constructor(
    readonly person: Person,
    private readonly siteIds: string[],
    private readonly clocksChange: number | null,
    private readonly duties: number,
    private readonly dice: Dice,
    private readonly ledger: Ledger,
    private readonly office: Office,
  ) {}

  async *live(): Life {
    const { dice } = this
    this.phone = await this.open(new Device())
    const interval = (14 * DAY) / this.duties
    for (let begin = START; begin < START + 14 * DAY; begin += interval) {
      // Whoever is still at work misses one.
      if (Date.now() > begin + interval) continue
      // One of them is under way while the clocks change, the others come at any time.
      const change = this.clocksChange ?? 0
      const isOfChange = begin <= change && change < begin + interval
      yield isOfChange ? change - 3 * HOUR : begin + dice.roll() * interval
      await this.connect(true)
      await this.finishForgotten()
      for (let patrols = 1 + Math.floor(dice.roll() * 3); patrols > 0; patrols--) {
        yield* this.patrol(isOfChange ? 6 : dice.pick([0.2, 1, 4, 9]))
        yield Date.now() + dice.pick([20_000, 50_000, 4 * MINUTE])
      }
    }
    yield START + 15 * DAY
    await this.connect(true)
    await this.finishForgotten()
    await waitFor(() => this.phone.page.app.sendAll(), `all that waits on the phone of ${this.person.name}`)
  }

  private async open(device: Device): Promise<Phone> {
    const page = device.open()
    await page.app.signIn(this.person.email, DEMO_PASSWORD)
    const hands = page.app.showPatrol(this.person)
    await waitFor(() => hands.patrol?.isSessionRestored, 'the patrol of before')
    return { device, page, hands }
  }

  private async connect(isOnline: boolean): Promise<void> {
    const { device, page } = this.phone
    if (device.isOnline === isOnline) return
    this.note(isOnline ? 'online again' : 'offline')
    device.isOnline = isOnline
    page.tell(isOnline ? 'online' : 'offline')
    await page.settle()
  }

  private async *patrol(hours: number): Life {
    const { dice, ledger, person } = this
    await this.connect(true)
    const { app } = this.phone.page
    const siteId = this.shift && dice.happens(0.3) ? this.shift.site.id : dice.pick(this.siteIds)
    // After a long time without a network, the sign-in is renewed first.
    const [site] = await waitFor(() => app.fetchSitesById([siteId]), 'the site')
    // The office has deleted it.
    if (!site) return
    this.phone.device.place = site.location
    const place = { guardLocation: site.location, accuracy: 8, overrideUsed: false, reason: null }
    const start = () => this.phone.hands.patrol.startPatrol(site, place)
    const isStarted = (dice.happens(0.1) && (await this.loseAnswers(start))) || (await start())
    if (!isStarted) {
      this.complain(`is followed by none: ${this.phone.hands.toasts.at(-1)}`)
      return
    }
    const { view, patrol } = await waitFor(() => this.phone.hands.view && this.phone.hands, 'the patrol screen')
    if (!view || !patrol.shiftId) return
    const startedAt = Date.now()
    this.shift = {
      id: patrol.shiftId,
      officer: person,
      site: { id: site.id, name: site.name, client: site.clientName },
      ...{ startedAt, lastSign: startedAt, words: [], photos: 0, scans: 0, story: [] },
    }
    ledger.shifts.push(this.shift)

    const strokes = 1 + Math.floor(dice.roll() * 5)
    for (let stroke = 0; stroke < strokes; stroke++) {
      yield startedAt + ((stroke + dice.roll()) / strokes) * hours * HOUR
      if (dice.happens(0.2)) await this.connect(!this.phone.device.isOnline)
      if (dice.happens(0.1)) await this.loseAnswers(() => this.record(this.phone))
      else await this.record(this.phone)
      if (dice.happens(0.1)) await this.restartPhone()
      if (this.phone.device.isOnline && dice.happens(0.1)) await this.takeSecondPhone()
    }
    yield startedAt + hours * HOUR
    yield* this.end()
  }

  private async *end(): Life {
    const { dice } = this
    const fates: [string, () => Life | Promise<void>][] = [
      ['battery empty', () => this.runEmpty()],
      ['ended on another phone', () => this.endElsewhere()],
      ['ended by the office', () => this.beSentHome()],
      ['ended without a network', () => this.connect(false).then(() => this.endWatch())],
      ['ended with lost answers', () => this.loseAnswers(() => this.endWatch())],
      ['ended after a restart', () => this.restartPhone().then(() => this.endWatch())],
    ]
    const [name, befall] = dice.happens(0.5) ? dice.pick(fates) : (['ended', () => this.endWatch()] as const)
    this.note(name)
    const story = befall()
    if (story instanceof Promise) await story
    else yield* story
    // Perhaps only for the next patrol.
    if (dice.happens(0.5)) await this.connect(true)
  }

  /** Whoever finds the patrol open at the next duty ends it then. */
  private async *runEmpty(): Life {
    const { device, page } = this.phone
    if (this.shift) this.shift.lastSign = Date.now()
    page.kill()
    device.isOnline = true
    yield Date.now() + this.dice.pick([1, 17, 30]) * HOUR
    this.phone = await this.open(device)
    await this.finishForgotten()
  }

  /** What waits on the first one comes after the report. */
  private async *endElsewhere(): Life {
    const { device, page } = this.phone
    page.kill()
    this.phone = await this.open(new Device(device.place))
    await this.endWatch(false)
    this.phone.page.kill()
    yield Date.now() + this.dice.pick([MINUTE, DAY])
    device.isOnline = true
    this.phone = await this.open(device)
    await waitFor(() => this.phone.page.app.sendAll(), 'what waited on the first phone')
  }

  private async *beSentHome(): Life {
    await this.connect(this.dice.happens(0.5))
    await this.office.endPatrol(this.person)
    if (!this.phone.device.isOnline) await this.record(this.phone)
    yield Date.now() + this.dice.pick([20_000, HOUR])
    await this.connect(true)
    const look = async () => {
      this.phone.page.tell('focus')
      await this.phone.page.settle()
      return !this.phone.hands.patrol.activeSite
    }
    await waitFor(look, 'the end by the office')
  }

  private async finishForgotten(): Promise<void> {
    if (this.phone.hands.patrol.activeSite) await this.endWatch()
  }

  /** The screen knows all that its officer has recorded, unless another phone still has some of it. */
  private async endWatch(isComplete = this.phone.device.isOnline): Promise<void> {
    const { phone, shift } = this
    const { hands, device } = phone
    const view = await waitFor(() => hands.view, 'the patrol screen')
    view?.setShowEndShiftSummary(true)
    const ending = await waitFor(() => hands.ending, 'the End of Watch')
    if (device.isOnline) await waitFor(() => !hands.view?.hasMoreDbLogs, 'the timeline')
    if (shift && isComplete) this.compareScreen(shift, hands)
    ending?.confirm()
    await waitFor(() => !hands.patrol.activeSite || hands.ending?.failure, 'the end of the patrol')
    if (hands.patrol.activeSite && device.losesAnswers) {
      // The officer reads that it has to be tried again, and does so on a better line.
      device.losesAnswers = false
      view?.setShowEndShiftSummary(false)
      await waitFor(() => !hands.ending, 'the closed End of Watch')
      return this.endWatch(isComplete)
    }
    if (hands.patrol.activeSite) this.complain(`could not end: ${hands.ending?.failure}`)
    await phone.page.settle()
  }

  private complain(text: string): void {
    this.ledger.problems.push(`${this.shift?.id} ${text}`)
  }

  private compareScreen({ words, scans, startedAt, lastSign }: Shift, { view, ending }: Hands): void {
    const shown = findWords(JSON.stringify(view?.logs))
    const expected = words.map(({ word }) => word)
    if (`${shown}` !== `${expected}`) this.complain(`patrol screen: ${shown} in place of ${expected}`)
    const told = [ending?.figures.incidents.length, view?.logs.filter(({ type }) => type === 'SCAN').length]
    const recorded = [words.filter(({ kind }) => kind === 'incident').length, scans]
    if (`${told}` !== `${recorded}`) this.complain(`End of Watch: ${told} incidents and scans in place of ${recorded}`)
    // The jobs lock a shift when it lasts for half a day.
    const isForgotten = Date.now() - startedAt > 19 * HOUR && Date.now() - lastSign > 3 * HOUR
    const proposed = ending?.statedEnd.time ?? Date.now()
    if (isForgotten && proposed > lastSign) {
      this.complain(`End of Watch: proposes ${new Date(proposed).toISOString()} for a forgotten watch`)
    }
  }

  private note(what: string): void {
    const { device } = this.phone
    this.shift?.story.push(`${new Date().toISOString().slice(5, 19)} ${what}${device.isOnline ? '' : ' (offline)'}`)
  }

  private async loseAnswers<Result>(act: () => Promise<Result>): Promise<Result> {
    const { device } = this.phone
    this.note('lost answers')
    device.losesAnswers = true
    return act().finally(() => {
      device.losesAnswers = false
    })
  }

  private async restartPhone(): Promise<void> {
    this.note('restart')
    this.phone.page.kill()
    const { device } = this.phone
    // Nobody can sign in again without a network, but the session outlives the app.
    const page = device.open()
    this.phone = { device, page, hands: page.app.showPatrol(this.person) }
    await waitFor(() => this.phone.hands.view, 'the patrol after a restart')
  }

  private async takeSecondPhone(): Promise<void> {
    this.note('second phone')
    const second = await this.open(new Device(this.phone.device.place))
    await waitFor(() => second.hands.view, 'the patrol on the second phone')
    await this.record(second)
    await waitFor(() => second.page.app.sendAll(), 'what waits on the second phone')
    second.page.kill()
    // Here no live message tells the first one.
    await this.restartPhone()
  }

  private async record({ device, hands, page }: Phone): Promise<void> {
    const { shift, dice } = this
    const { view } = hands
    if (!shift || !view) return
    const word = coinWord()
    const kind = dice.pick<Kind>(['incident', 'incident', 'observation', 'photo', 'check-in', 'scan', 'scan', 'chat'])
    const count = dice.pick([0, 1, 2])
    const checkpoint = dice.pick(hands.patrol.activeSite?.checkpoints ?? [])
    const isDoubtful = dice.happens(0.3)
    const acts: Record<Kind, () => Promise<unknown>> = {
      incident: () =>
        view.handleIncidentSubmit({
          ...{ category: 'PROPERTY', severity: dice.pick<IncidentSeverity>(['LOW', 'HIGH', 'CRITICAL']) },
          ...{ description: `Broken ${word}`, actionTaken: 'Called', photos: [], videos: [] },
          waitingFiles: Array<string>(count).fill(PHOTO),
        }),
      observation: () => view.handleObservation(`Open ${word}`, 'safety'),
      photo: () => view.handleImageAnalysis(PHOTO, word),
      'check-in': () => view.handleCheckInSubmit(word, { ...device.place, accuracy: 8, timestamp: Date.now() }),
      scan: () => view.handleScanComplete(checkpoint?.id ?? '', isDoubtful ? TOO_FAR : null),
      chat: () => view.handleChatSubmit(`What happened earlier at ${word}?`),
    }
    this.note(`${kind} ${word}`)
    await acts[kind]()
    await page.settle()
    shift.lastSign = Date.now()
    if (kind === 'scan') shift.scans++
    else shift.words.push({ word, kind })
    if (kind === 'photo') shift.photos++
    if (kind === 'incident') shift.photos += count
  }
}
