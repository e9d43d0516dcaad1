import { expect, test } from 'vitest'
import { gatherVisits } from './patrolRounds'

const MINUTE = 60_000

/** "A0 B7": checkpoint A at minute 0, B at minute 7; a "?" behind marks a scan that proved nothing. */
function readScans(text: string) {
  return text.split(' ').map((word) => ({
    key: word.charAt(0),
    name: word.charAt(0),
    scanMethod: 'QR',
    timestamp: Number.parseInt(word.slice(1), 10) * MINUTE,
    verified: !word.endsWith('?'),
  }))
}

/** The minutes of each checkpoint's visits, with a dash for each round that left it out. */
function readRounds(scans: string, names = 'ABCD') {
  const checkpoints = [...names].map((key) => ({ key, name: key, scanMethod: 'QR' }))
  const visits = gatherVisits(readScans(scans), checkpoints)
  return Object.fromEntries(
    visits.map(({ name, rounds }) => {
      const cells = rounds.map((round) => round.map(({ timestamp }) => timestamp / MINUTE).join('+') || '–')
      return [name, cells.join(' ')]
    }),
  )
}

test.each([
  ['rounds in the same order', 'A0 B7 C14 A120 B127 C134', { A: '0 120', B: '7 127', C: '14 134', D: '– –' }],
  ['the first one left out at first', 'B0 C7 A120 B127 C134', { A: '– 120', B: '0 127', C: '7 134' }],
  ['walked the other way round', 'A0 B7 C14 C120 B127 A134', { A: '0 134', B: '7 127', C: '14 120' }],
  ['a code read twice, and one that failed at first', 'A0 A1 B5? B7 C14', { A: '0', B: '7', C: '14' }],
  ['a code that fails every four minutes', 'A0? A4? A8? A12', { A: '0 12', B: '– –' }],
  ['one checkpoint alone', 'A0 A60 A120', { A: '0 60 120', B: '– – –' }],
  ['a last round that ends early', 'A0 B20 C40 A60 B80 C100 A120', { A: '0 60 120', B: '20 80 –', C: '40 100 –' }],
  ['one seen again on the way', 'A0 B10 A20 C30 A60 B70 C80', { A: '0+20 60', B: '10 70', C: '30 80' }],
  ['one of two left out', 'A0 B2 B120 A122 A360', { A: '0 122 360', B: '2 120 –' }],
])('%s', (_, scans, expected) => {
  expect(readRounds(scans)).toMatchObject(expected)
})

const HOURS = [0, 1, 2, 3, 4, 5, 6, 7]
/** Ten checkpoints in each of eight hours, each scanned when `findMinute` says. */
const walk = (findMinute: (hour: number, place: number) => number | null) =>
  HOURS.flatMap((hour) =>
    [...'ABCDEFGHIJ'].flatMap((name, place) => {
      const minute = findMinute(hour, place)
      return minute === null ? [] : `${name}${hour * 60 + minute}`
    }),
  ).join(' ')
/** The same each time, and without a pattern. */
const scatter = (hour: number, place: number) => (hour * 7 + place * place * 3) % 3

test.each([
  ['without a pause', walk((_, place) => place * 6), 0],
  ['with pauses of 4 to 8 minutes', walk((hour, place) => place * 6 + scatter(hour, place)), 0],
  ['with a rest', walk((_, place) => place * 3), 0],
  ['with the first left out once', walk((hour, place) => (hour === 3 && place === 0 ? null : place * 6)), 1],
  ['with another left out once', walk((hour, place) => (hour === 3 && place === 4 ? null : place * 6)), 1],
])('eight hourly rounds %s', (_, scans, gapCount) => {
  const rounds = Object.values(readRounds(scans, 'ABCDEFGHIJ'))
  expect(rounds.map((cells) => cells.split(' ').length)).toEqual(rounds.map(() => 8))
  expect(rounds.join(' ').split('–')).toHaveLength(gapCount + 1)
  // Each visit, and each gap, stands in the column of its hour.
  for (const cells of rounds) {
    const hours = cells.split(' ').map((cell) => (cell === '–' ? 3 : Math.floor(Number(cell) / 60)))
    expect(hours).toEqual(HOURS)
  }
})

test('a gate passed every 15 minutes stands four times in each hourly round', () => {
  const hourly = HOURS.map((hour) => {
    const minutes = { G: [0, 15, 30, 45], A: [5], B: [10], C: [20], D: [25], E: [35] }
    return Object.entries(minutes)
      .flatMap(([name, times]) => times.map((minute) => ({ name, minute })))
      .sort((one, other) => one.minute - other.minute)
      .map(({ name, minute }) => `${name}${hour * 60 + minute}`)
      .join(' ')
  })
  const { G: gate, ...others } = readRounds(hourly.join(' '), 'GABCDE')
  expect(gate?.split(' ').map((cell) => cell.split('+').length)).toEqual(HOURS.map(() => 4))
  for (const cells of Object.values(others)) expect(cells.split(' ')).toHaveLength(8)
})
