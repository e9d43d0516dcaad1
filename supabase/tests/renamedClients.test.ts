// @vitest-environment node
import { expect, it } from 'vitest'
import { signedInClient } from '../../src/testing/backend'

it("a client's new name leaves the sites the number that officers call there at night", async () => {
  const admin = await signedInClient('admin')
  const { data: client } = await admin
    .from('clients')
    .insert({ name: 'Acme Milling', contact_name: 'Kim Lee', contact_phone: '(510) 555-0100' })
    .select('id')
    .single()
    .throwOnError()
  const { data: site } = await admin
    .from('sites')
    .insert({ name: 'Mill', client_name: 'Acme Milling', contact_name: 'Kim Lee', contact_phone: '(510) 555-0177' })
    .select('id')
    .single()
    .throwOnError()
  await admin.from('clients').update({ name: 'Acme Milling Inc.' }).eq('id', client.id).throwOnError()
  const { data } = await admin.from('sites').select('client_name, contact_phone').eq('id', site.id).single()
  expect(data).toEqual({ client_name: 'Acme Milling Inc.', contact_phone: '(510) 555-0177' })
})
