import { expect, it } from 'vitest'
import { backend } from '../backend'
import { foundAgency, hire, REGIONS, START } from './agency'
import { compareAll } from './compare'
import type { Ledger } from './ledger'
import { Office } from './office'
import { Officer } from './officer'
import { Dice, playLives } from './play'

/** A longer one, or the same again: FORTNIGHT_DUTIES=20 FORTNIGHT_SEED=7 npx vitest run src/testing/fortnight */
const SEED = Number(process.env.FORTNIGHT_SEED ?? 3)
const DUTIES = Number(process.env.FORTNIGHT_DUTIES ?? 2)
/** In a longer one they meet at their sites. */
const NAMES = ['Ada', 'Ben', 'Cleo', 'Dora', 'Eli', 'Finn'].slice(0, DUTIES > 2 ? 6 : 3)

it('every document tells its own shift, whatever happens in a fortnight', { timeout: 3_600_000 }, async () => {
  console.log(`FORTNIGHT_SEED=${SEED}`)
  await backend.playTime(START)
  const agency = await foundAgency()
  const ledger: Ledger = { shifts: [], problems: [] }
  const office = new Office(await hire(agency, 'Boss', 'ADMIN'), agency, new Dice(SEED * 100 + 99), ledger)
  await office.open()
  const people = await Promise.all(NAMES.map((name) => hire(agency, name, 'GUARD')))
  const officers = people.map((person, n) => {
    const region = n % agency.siteIds.length
    const { clocksChange = null } = REGIONS[region] ?? {}
    const dice = new Dice(SEED * 100 + n)
    return new Officer(person, agency.siteIds[region] ?? [], clocksChange, DUTIES, dice, ledger, office)
  })
  await playLives([...officers.map((officer) => officer.live()), office.live(), office.runJobs()])
  await compareAll(ledger, office, officers, agency.id)
  console.log(`${ledger.shifts.length} shifts`)
  for (const { id, officer, site, story } of ledger.shifts) {
    const own = ledger.problems.filter((problem) => problem.includes(id))
    if (own.length > 0) console.log(officer.name, site, story, own)
  }
  expect(ledger.problems).toEqual([])
})
