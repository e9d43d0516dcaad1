import { beforeAll, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { readMails } from '../testing/functions'
import { findPerson } from '../testing/rows'
import type { FeedbackTicket, NewFeedbackTicket } from '../types/feedback'
import {
  addFeedbackResponse,
  createFeedbackTicket,
  fetchFeedbackTicketById,
  fetchFeedbackTickets,
  fetchUserFeedbackTickets,
  getFeedbackStats,
  sendTicketClosedEmail,
  sendTicketResponseEmail,
  updateFeedbackPriority,
  updateFeedbackStatus,
} from './feedbackService'

let input: NewFeedbackTicket
let ticket: FeedbackTicket
beforeAll(async () => {
  await backend.sql('delete from feedback_tickets')
  const admin = await findPerson('admin')
  await signIn('admin')
  input = {
    organizationId: admin.organizationId,
    userId: admin.id,
    userName: 'Dana <b>Whitfield</b>',
    userEmail: 'admin@demo.test',
    userRole: 'ADMIN',
    type: 'bug_report',
    subject: 'Map, (north) "gate" 50%_',
    message: 'It is <script>gone</script>',
    rating: 2,
    metadata: { screen: 'sites', submittedAt: 'never' },
  }
  ticket = await createFeedbackTicket(input)
})

it('stores a ticket and tells the operators', async () => {
  expect(ticket).toMatchObject({ status: 'open', priority: 'high', rating: 2, responses: [] })
  expect(ticket.metadata).toMatchObject({ screen: 'sites', submittedAt: expect.stringMatching(/Z$/) })
  const mail = await vi.waitFor(async () => {
    const [newest] = await readMails()
    expect(newest?.subject).toBe(`New Bug Report — Ticket #${ticket.ticketNumber}: ${input.subject}`)
    return newest
  }, 15_000)
  expect(mail?.to).toEqual(['operator@demo.test'])
  expect(mail?.html).toContain('★★☆☆☆')
  expect(mail?.html).toContain('&lt;script&gt;gone')
  expect(mail?.html).not.toContain('<script>')
})

it('stands once, however often it was sent before an answer came', async () => {
  const again = { ...input, id: crypto.randomUUID(), subject: 'Sent again' }
  interceptRequests(({ method }) => (method === 'POST' ? 'cut-after' : undefined))
  await expect(createFeedbackTicket(again)).rejects.toThrow()
  interceptRequests(null)
  expect(await createFeedbackTicket(again)).toMatchObject({ id: again.id, subject: 'Sent again' })
  expect((await fetchFeedbackTickets({ search: 'Sent again' })).total).toBe(1)
  await backend.sql('delete from feedback_tickets where id = $1', [again.id])
})

it('tells the operators also where the mail service is busy at first', async () => {
  let isBusy = true
  interceptRequests(({ url }) => {
    if (!isBusy || !url.pathname.endsWith('/send-email')) return undefined
    isBusy = false
    return Response.json({ error: 'Too many emails at once. Please try again shortly.' }, { status: 429 })
  })
  const { id } = await createFeedbackTicket({ ...input, subject: 'No payroll today' })
  const newest = async () => (await readMails())[0]?.subject
  await vi.waitFor(async () => expect(await newest()).toMatch(/No payroll today$/), 5000)
  await backend.sql('delete from feedback_tickets where id = $1', [id])
})

it('answers, moves and closes it as an operator', async () => {
  const operator = await findPerson('operator')
  await signIn('operator')
  const response = { ticketId: ticket.id, responderId: operator.id, responderName: 'Kai', responderEmail: 'k@p.test' }
  await addFeedbackResponse({ ...response, message: 'We look into it' })
  // Its agency has been deleted meanwhile.
  await backend.sql('update feedback_tickets set organization_id = $1', [crypto.randomUUID()])
  expect(await fetchFeedbackTicketById(ticket.id)).toMatchObject({
    status: 'in_progress',
    organizationName: expect.any(String),
    responses: [{ message: 'We look into it', isInternal: false }],
  })
  await updateFeedbackStatus(ticket.id, 'closed')
  await addFeedbackResponse({ ...response, message: 'Done' })
  await updateFeedbackPriority(ticket.id, 'low')
  const stored = await fetchFeedbackTicketById(ticket.id)
  expect(stored).toMatchObject({ status: 'closed', priority: 'low', resolvedAt: expect.any(Number) })
  await expect(updateFeedbackStatus(crypto.randomUUID(), 'open')).rejects.toThrow(/^Nothing was changed/)
  expect(await fetchFeedbackTicketById(crypto.randomUUID())).toBeNull()

  await sendTicketResponseEmail(ticket, 'Done', 'Kai')
  expect((await readMails())[0]).toMatchObject({
    to: ['admin@demo.test'],
    subject: `Response to Your Bug Report - Ticket #${ticket.ticketNumber}`,
    text: expect.stringContaining('Response from Kai:\nDone\n'),
  })
  await backend.sql("update profiles set email = ' Dana@new.test' where id = $1", [input.userId])
  await sendTicketClosedEmail(ticket)
  expect((await readMails())[0]?.to).toEqual(['admin@demo.test', 'Dana@new.test'])
  const count = (await readMails()).length
  await sendTicketClosedEmail({ ...ticket, userEmail: '' })
  expect(await readMails()).toHaveLength(count)
})

it('finds tickets by number or literal text, and counts them', async () => {
  const find = async (search: string) => (await fetchFeedbackTickets({ search })).total
  expect(await find(`#${ticket.ticketNumber}`)).toBe(1)
  expect(await find('(north) "gate" 50%_')).toBe(1)
  expect(await find('%gone%')).toBe(0)
  expect(await find('5551234567')).toBe(0)
  expect(await fetchFeedbackTickets({ status: 'open' }, 0, 500)).toEqual({ tickets: [], total: 0 })
  expect(await fetchUserFeedbackTickets(input.userId)).toMatchObject([{ id: ticket.id }])
  expect(await getFeedbackStats()).toMatchObject({
    total: 1,
    byStatus: { open: 0, closed: 1 },
    byPriority: { low: 1 },
    averageRating: 2,
  })
})
