import { expect, test } from 'vitest'
import { backend } from '../../src/testing/backend'
import { findPerson } from '../../src/testing/rows'
import { addPerson, expectUnchanged, movePerson, plantRecords, tryEverything } from './attempts'
import type { People } from './fixtures'

/** Somebody in the demo agency with a row of their own in every table. */
async function addMember(role: string) {
  const [{ organizationId }, other, operator] = await Promise.all([
    findPerson('admin'),
    findPerson('otherAdmin'),
    findPerson('operator'),
  ])
  const person = await addPerson(organizationId, role)
  const people: People = {
    officer: person.id,
    colleague: other.id,
    operator: operator.id,
    organization: organizationId,
    otherOrganization: other.organizationId,
  }
  return { ...person, people, records: await plantRecords(people) }
}

test.each(['GUARD', 'ADMIN'])('a %s of a suspended agency changes nothing', async (role) => {
  const { client, records, people } = await addMember(role)
  await backend.sql('update organizations set is_suspended = true where id = $1', [people.organization])
  try {
    await expectUnchanged(people.organization, () => tryEverything(client, records, people))
  } finally {
    await backend.sql('update organizations set is_suspended = false where id = $1', [people.organization])
  }
})

test.each(['GUARD', 'ADMIN'])('a former %s changes nothing', async (role) => {
  const { id, client, records, people } = await addMember(role)
  await movePerson(id, people.otherOrganization, role)
  // Everybody may delete the own profile, and what is personal goes with it.
  const { profiles: _, ...others } = records
  await expectUnchanged(people.organization, () => tryEverything(client, others, people))
})

test.each(['GUARD', 'ADMIN'])('an invited stranger changes nothing before accepting to be a %s', async (role) => {
  const { people, records } = await addMember('GUARD')
  const stranger = await addPerson()
  await backend.sql(
    `insert into invitations (organization_id, email, name, role, token) values ($1, $2, 'New', $3, $2)`,
    [people.organization, stranger.email, role],
  )
  await expectUnchanged(people.organization, () => tryEverything(stranger.client, records, people))
})

test('what a member may do is what the others were refused', async () => {
  const { client, records, people } = await addMember('ADMIN')
  await expect(expectUnchanged(people.organization, () => tryEverything(client, records, people))).rejects.toThrow()
})
