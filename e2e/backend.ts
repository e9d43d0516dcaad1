/** What the browser tests ask of the backend past the app: its tables, its mails, and other people's requests. */
import { expect } from '@playwright/test'
import { localKeys } from '../local-backend/keys.ts'
import { BACKEND_URL } from '../playwright.config.ts'
import { readMailLink as readPressedLink } from '../src/utils/mailLink.ts'

export const DEMO_PASSWORD = 'demo-Password-1'

interface Mail {
  payload: { to: string[]; subject: string; text: string }
}

/** Reads or changes rows past all row rules: `rows('profiles?email=eq.admin@demo.test')`. */
export async function rows<Row>(query: string, method = 'GET', body?: object): Promise<Row[]> {
  return (await send(`/rest/v1/${query}`, localKeys.serviceKey, method, body)) as Row[]
}

/** The link in the newest mail to this address; waits for the mail. */
export async function readMailLink(to: string): Promise<string> {
  let link: string | undefined
  await expect(async () => {
    const mails = await rows<Mail>('outbox?kind=eq.email&order=id.desc&limit=50')
    link = mails.find(({ payload }) => payload.to.includes(to))?.payload.text.match(/https?:\/\/\S+/)?.[0]
    expect(link, `a mail to ${to}`).toBeDefined()
  }).toPass({ timeout: 10_000 })
  // As if its button was pressed.
  return readPressedLink(new URL(String(link)).search, BACKEND_URL)?.url ?? String(link)
}

export async function signInElsewhere(email: string, password = DEMO_PASSWORD): Promise<Session> {
  return (await send('/auth/v1/token?grant_type=password', localKeys.anonKey, 'POST', { email, password })) as Session
}

export interface Officer {
  id: string
  email: string
  agencyId: string
}

/**
 * A new officer of the demo agency: tests that share one would work on each other's patrols.
 * `isNew` leaves the greeting of the first sign-in over the home.
 */
export async function hireOfficer({ isNew = false } = {}): Promise<Officer> {
  const email = `${crypto.randomUUID().slice(0, 8)}@officer.test`
  const account = { email, password: DEMO_PASSWORD, data: { name: 'Ruben Castillo' } }
  await send('/auth/v1/signup', localKeys.anonKey, 'POST', account)
  const [agency] = await rows<{ organization_id: string }>('profiles?email=eq.admin@demo.test&select=organization_id')
  const agencyId = String(agency?.organization_id)
  const changes = { organization_id: agencyId, onboarding_status: { guardWelcomeSeen: !isNew } }
  const [profile] = await rows<{ id: string }>(`profiles?email=eq.${email}`, 'PATCH', changes)
  return { id: String(profile?.id), email, agencyId }
}

/** The address of a new officer. */
export const createOfficer = async () => (await hireOfficer()).email

/** An agency of its own, and its administrator: other tests change the demo agency's people. */
export async function foundAgency(name = `Harbor Watch ${crypto.randomUUID().slice(0, 4)}`) {
  const email = `${crypto.randomUUID().slice(0, 8)}@agency.test`
  const [agency] = await rows<{ id: string }>('organizations', 'POST', { name })
  const addPerson = async (address: string, personName: string, role: string) => {
    const account = { email: address, password: DEMO_PASSWORD, data: { name: personName } }
    await send('/auth/v1/signup', localKeys.anonKey, 'POST', account)
    // Greeting and guided tour would lie over the screen.
    const changes = {
      organization_id: agency?.id,
      role,
      name: personName,
      onboarding_status: { admin: true, guard: true, guardWelcomeSeen: true },
    }
    const [person] = await rows<{ id: string }>(`profiles?email=eq.${address}`, 'PATCH', changes)
    return String(person?.id)
  }
  const id = await addPerson(email, 'Dana Whitfield', 'ADMIN')
  return { organizationId: String(agency?.id), id, email, addPerson }
}

export async function callFunction(name: string, session: Session, body: object): Promise<unknown> {
  return send(`/functions/v1/${name}`, session.access_token, 'POST', body)
}

export interface Session {
  access_token: string
  refresh_token: string
  user: { id: string }
}

export async function send(path: string, key: string, method: string, body?: object): Promise<unknown> {
  const answer = await fetch(BACKEND_URL + path, {
    method,
    headers: {
      apikey: key,
      Authorization: `Bearer ${key}`,
      'Content-Type': 'application/json',
      Prefer: 'return=representation',
    },
    body: body && JSON.stringify(body),
  })
  const content: unknown = await answer.json()
  if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${JSON.stringify(content)}`)
  return content
}
