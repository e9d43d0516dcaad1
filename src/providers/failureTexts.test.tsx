import { beforeAll, expect, it } from 'vitest'
import { addFeedbackResponse, createFeedbackTicket } from '../services/feedbackService'
import { createScheduledReport } from '../services/scheduledReportService'
import { interceptRequests, signIn } from '../testing/backend'
import { findPerson } from '../testing/rows'
import { describeFailure } from '../utils/describeFailure'

let agency: string
let person: string
beforeAll(async () => {
  await signIn('admin')
  ;({ id: person, organizationId: agency } = await findPerson('admin'))
})

const ticket = { userName: '', userEmail: '', userRole: '', type: 'support', subject: 'a', message: 'b' } as const
const WRITES = {
  answer: () =>
    addFeedbackResponse({
      ticketId: crypto.randomUUID(),
      responderId: person,
      responderName: '',
      responderEmail: '',
      message: 'b',
    }),
  schedule: () =>
    createScheduledReport(agency, { name: 'Nights', reportType: 'shift_summary', frequency: 'weekly', recipients: [] }),
  ticket: () => createFeedbackTicket({ ...ticket, organizationId: agency, userId: person }),
}

const answer = (status: number, body: object) => () => Response.json(body, { status })
const PERMISSION = 'You do not have permission to perform this action.'

it.each<[string, Parameters<typeof interceptRequests>[0], string, boolean]>([
  [
    'refused',
    answer(403, { code: '42501', message: 'new row violates row-level security policy for table "x"' }),
    PERMISSION,
    false,
  ],
  [
    'a duplicate',
    answer(409, { code: '23505', message: 'duplicate key value violates unique constraint "x_key"' }),
    'This already exists.',
    false,
  ],
  [
    'a site that was deleted meanwhile',
    answer(409, { code: '23503', message: 'insert or update on table "x" violates foreign key constraint "site_id"' }),
    'This is not there any more. Reload to see what is.',
    false,
  ],
  [
    'a gateway without an answer',
    () => new Response('<html>504 Gateway Time-out</html>', { status: 504 }),
    'The server is not answering right now. Please try again in a moment.',
    true,
  ],
  [
    'a time-out',
    answer(500, { code: '57014', message: 'canceling statement due to statement timeout' }),
    'The server is not answering right now. Please try again in a moment.',
    true,
  ],
  ['a cut line', () => 'cut', 'Unable to connect. Please check your internet.', true],
  [
    'a dead sign-in',
    answer(401, { code: 'PGRST301', message: 'JWT expired' }),
    'Your session has ended. Please sign in again.',
    false,
  ],
])('says in plain words what happened: %s', async (_, fault, message, canRetry) => {
  interceptRequests((request) => (request.url.pathname.startsWith('/rest/') ? fault?.(request) : undefined))
  const texts = await Promise.all(
    Object.values(WRITES).map((write) =>
      write().then(
        () => 'stored',
        (error) => describeFailure(error, { title: 'Save Failed' }),
      ),
    ),
  )
  expect(texts).toEqual(texts.map(() => ({ title: 'Save Failed', message, canRetry })))
})

it('tells nothing of a programming mistake', () => {
  const mistake = new TypeError("Cannot read properties of undefined (reading 'id')")
  expect(describeFailure(mistake, { title: 'Save Failed' })).toMatchObject({
    message: 'An unexpected error occurred',
    canRetry: false,
  })
})
