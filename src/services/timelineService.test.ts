import { expect, it } from 'vitest'
import { backend, signIn, trackRequests } from '../testing/backend'
import { addShift, findPerson } from '../testing/rows'
import { buildGuardConversationId } from './shiftService'
import { fetchShiftTimeline } from './timelineService'

const MINUTE = 60_000
const start = Date.now() - 120 * MINUTE

it('reads a shift whole and alone, with a chat line once that stands in both tables', async () => {
  await signIn('officer')
  const officer = await findPerson('officer')
  const [shift, next] = [await addShift(officer, start), await addShift(officer, start + 20 * MINUTE)]
  const addEntries = (shiftId: string, type: string, contents: string[]) =>
    backend.sql(
      `insert into log_entries (user_id, shift_id, type, content, audience, timestamp)
       select $1, $2, $3, content, 'both', $4::timestamptz + position * interval '1 second'
       from unnest($5::text[]) with ordinality as given (content, position)`,
      [officer.id, shiftId, type, new Date(start + 10 * MINUTE).toISOString(), contents],
    )
  const addChat = (content: string, minute: number) =>
    backend.sql(
      `insert into guard_chat_history (user_id, conversation_id, role, content, created_at)
       values ($1, $2, 'assistant', $3, $4)`,
      [
        officer.id,
        buildGuardConversationId(officer.id, start),
        content,
        new Date(start + minute * MINUTE).toISOString(),
      ],
    )
  const notes = Array.from({ length: 600 }, (_, i) => `note ${i}`)
  await addEntries(next, 'INCIDENT', ['of the next shift'])
  await addEntries(shift, 'CHAT', ['Ada: Where is the key?', 'AI: In the safe.'])
  await addEntries(shift, 'OBSERVATION', notes)
  await addChat('Where is the key?', 10)
  await addChat('In the safe.', 11)
  await addChat('In the safe.', 30)

  const requests = await trackRequests(async () => {
    const contents = (await fetchShiftTimeline(shift, buildGuardConversationId(officer.id, start))).map(
      ({ content }) => content,
    )
    expect(contents.filter((content) => !content.startsWith('note'))).toEqual([
      'Ada: Where is the key?',
      'AI: In the safe.',
      'In the safe.',
    ])
    expect(contents).toHaveLength(603)
  })
  expect(requests).toHaveLength(3)
})
