/*
 * Checks the sending of mails against the testing backend, either by reading back the mails it
 * took or by putting canned answers in place of its functions. Each test begins signed in as the
 * officer, and those that need an administrator sign in again. Within a test, canned answers hold
 * until they are replaced or cleared with `interceptRequests(null)`, which has to happen before a
 * mail can be read back.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { holdAnswers, interceptRequests, signIn } from '../testing/backend'
import { readMails } from '../testing/functions'
import { findPerson, readRow } from '../testing/rows'
import type { SendEmailRequest } from '../types/mail'
import { UserRole } from '../types/user'
import { requireBackendClient } from './backendClient'
import { getEmailAccessToken, sendEmail, sendInviteEmail, sendReportEmail, sendSiteReportEmail } from './resendService'

const MAIL: SendEmailRequest = { to: 'client@mill.test', subject: 'Hello', html: '<p>Hello</p>', text: 'Hello' }
const SITE_REPORT = { subject: 'Site report', filename: 'site.html', htmlContent: '<p>Quiet</p>' }

beforeEach(() => signIn('officer'))

/** Answers the requests to edge functions in turn; the last answer stays. */
function answerFunctions(...answers: (() => Response)[]): { count: number } {
  // Returned as an object, so that the caller sees the count go on rising after this function has
  // ended.
  const calls = { count: 0 }
  interceptRequests(({ url }) => {
    // With two answers, the first call gets index 0 and the sixth min(5, 1) = 1, the last one
    // again. Answers are functions because a response's body can be read only once, so each call
    // needs a fresh one. Requests to other paths get undefined and are not answered here.
    return url.pathname.startsWith('/functions/') ? answers[Math.min(calls.count++, answers.length - 1)]?.() : undefined
  })
  return calls
}

describe('Report mails', () => {
  it("bring an officer's own report to a client", async () => {
    const { id: officerId } = await findPerson('officer')
    const report = await readRow<{ id: string }>('select id from shift_reports where guard_id = $1', [officerId])
    await sendReportEmail('## Quiet night', 'Marcus Reed', report.id, ' client@mill.test ', { id: report.id })
    expect((await readMails())[0]).toMatchObject({
      to: ['client@mill.test'],
      subject: `Shift Report: Marcus Reed (${report.id})`,
      text: '## Quiet night',
    })
    // Same officer and client, but without the report's data and with an id that was not looked
    // up: this must be refused.
    await expect(sendReportEmail('', 'Marcus Reed', 'R-1', 'client@mill.test')).rejects.toThrow(/^You can send/)
  })

  it('need somebody to go to', async () => {
    const calls = answerFunctions(() => Response.json({}))
    await expect(sendReportEmail('', '', '', ' ')).rejects.toThrow('Recipient email is required')
    await expect(sendSiteReportEmail({ ...SITE_REPORT, to: [' ', ''] })).rejects.toThrow('Recipient email is required')
    // Zero calls show that blank recipients are turned down before any function is asked.
    expect(calls.count).toBe(0)
    await signIn('admin')
    interceptRequests(null)
    await sendSiteReportEmail({ ...SITE_REPORT, to: ['', ' client@mill.test'] })
    expect((await readMails())[0]).toMatchObject({
      to: ['client@mill.test'],
      attachments: [{ filename: 'site.html', content: btoa('<p>Quiet</p>') }],
      // Clients see whose report it is, and answer the administrator.
      html: expect.stringMatching(/Harborline Security.*\+1 510 555 0100/s),
      replyTo: 'admin@demo.test',
    })
  })
})

describe('Sending', () => {
  // The last two columns are the messages of `sendEmail` and `sendInviteEmail`. They part ways
  // when the answer is not JSON: the first says "Unknown error", the second names the status. The
  // final row has status 200 and must fail all the same, since a page from the network is no proof
  // of a sent mail.
  it.each([
    ['the reason', () => Response.json({ error: 'No content' }, { status: 400 }), 'No content', 'No content'],
    ['a message', () => Response.json({ message: 'Busy' }, { status: 429 }), 'Busy', 'Busy'],
    ['nothing', () => Response.json({}, { status: 500 }), 'Failed to send email', 'Failed to send invitation email'],
    [
      'no JSON',
      () => new Response('<html>', { status: 502, statusText: 'Bad Gateway' }),
      'Unknown error',
      'Server error: 502 Bad Gateway',
    ],
    [
      'a hotel in place',
      () => new Response('<html>', { status: 200, statusText: 'OK' }),
      'Unknown error',
      'Server error: 200 OK',
    ],
  ])('fails with %s of the answer', async (_, answer, mailFailure, inviteFailure) => {
    answerFunctions(answer)
    await expect(sendEmail(MAIL)).rejects.toThrow(mailFailure)
    await expect(sendInviteEmail(INVITATION)).rejects.toThrow(inviteFailure)
  })

  it('repeats a refused token once, with a new one', async () => {
    const refuse = () => Response.json({ error: 'Please sign in again.' }, { status: 401 })
    const calls = answerFunctions(refuse, () => Response.json({ id: 'mail-1' }))
    // Array items are evaluated from left to right, so the count is read after the mail has been
    // sent: one refusal and one success make 2.
    expect([await sendEmail(MAIL), calls.count]).toEqual([{ id: 'mail-1' }, 2])
    const refused = answerFunctions(refuse)
    await expect(sendEmail(MAIL)).rejects.toThrow('Please sign in again.')
    // Still 2 when the new token is refused as well, so there is no endless loop of renewals.
    expect(refused.count).toBe(2)
  })

  it('gives up when no answer comes', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const release = holdAnswers('send-email')
    // The expectation is attached before the clock moves; otherwise the rejection would come up
    // while nobody handles it.
    const sending = expect(sendEmail(MAIL)).rejects.toThrow('no answer in time')
    // Matches the service's limit for an answer; a longer limit there needs a longer step here.
    await vi.advanceTimersByTimeAsync(120_000)
    await sending
    vi.useRealTimers()
    release()
  })

  it('invites people', async () => {
    const { id: ownerId, organizationId } = await findPerson('admin')
    await signIn('admin')
    const sent = await sendInviteEmail({ ...INVITATION, ownerId, organizationId })
    expect(sent).toEqual({ success: true, messageId: expect.any(String) })
    await expect(sendInviteEmail(INVITATION)).rejects.toThrow(/invit/i)
  })
})

// The columns are the seconds left (null for no session), the token a renewal brings (null if it
// fails), and the resulting token or error message. At 30 s a failed renewal still leaves the old
// token usable; at -1 s it does not.
it.each([
  ['good for an hour', 3600, 'new', 'old'],
  ['about to end', 30, 'new', 'new'],
  ['about to end, not renewable', 30, null, 'old'],
  ['over', -1, 'new', 'new'],
  ['over, not renewable', -1, null, 'Session expired. Please log in again.'],
  ['missing', null, null, 'You must be logged in to send emails'],
])('A token that is %s', async (_, remainingS, renewed, expected) => {
  const { auth } = requireBackendClient()
  const toAnswer = (token: string | null, expiresInS = 3600) => {
    const session = token && { access_token: token, expires_at: Date.now() / 1000 + expiresInS }
    return { data: { session }, error: null } as never
  }
  const reading = vi.spyOn(auth, 'getSession')
  const renewal = vi.spyOn(auth, 'refreshSession').mockResolvedValue(toAnswer(renewed))
  reading.mockResolvedValue(remainingS === null ? toAnswer(null) : toAnswer('old', remainingS))
  // The catch turns a rejection into its message, so one comparison serves both tokens and errors.
  expect(await getEmailAccessToken().catch((error: Error) => error.message)).toBe(expected)
  reading.mockRestore()
  renewal.mockRestore()
})

/**
 * May stand below its users because they read it inside test callbacks, which run once the module
 * has loaded. Used directly in a table or `describe` body above, it would throw.
 */
const INVITATION = {
  to: 'new@mill.test',
  name: 'Kim',
  inviterName: 'Dana',
  inviterEmail: 'admin@demo.test',
  role: UserRole.GUARD,
}

it('sends one mail however often its answer is lost', async () => {
  await signIn('admin')
  const before = (await readMails()).length
  // The mail arrives but its answer is lost, so each of the six presses fails for the sender. With
  // the answered seventh, the backend must still hold just one more mail than before.
  interceptRequests(({ url }) => (url.pathname.endsWith('/send-email') ? 'cut-after' : undefined))
  for (let press = 0; press < 6; press++) await expect(sendEmail(MAIL)).rejects.toThrow()
  interceptRequests(null)
  await sendEmail(MAIL)
  expect(await readMails()).toHaveLength(before + 1)
})
