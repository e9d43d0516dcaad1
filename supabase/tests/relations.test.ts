import { expect, test } from 'vitest'
import { signedInClient } from '../../src/testing/backend'

const admin = await signedInClient('admin')

// The app names these relations by their keys. A second key between two tables would make them ambiguous.
test.each([
  ['profiles', 'found:guard_cards(number)', 'object'],
  ['profiles', 'found:certifications(title)', 'list'],
  ['profiles', 'found:organizations(name)', 'object'],
  ['guards', 'found:profiles!user_id(name, avatar_url)', 'object'],
  ['guards', 'found:sites!site_id(name)', 'object'],
  ['log_entries', 'found:profiles!user_id(name, avatar_url)', 'object'],
  ['log_entries', 'found:sites!site_id(name)', 'object'],
  ['log_entries', 'found:shifts(site_name)', 'object'],
  ['shifts', 'found:profiles!user_id(name)', 'object'],
  ['shifts', 'found:sites!site_id(name)', 'object'],
  ['shifts', 'found:organizations(default_soft_limit_minutes)', 'object'],
  ['shift_reports', 'found:profiles!guard_id(avatar_url)', 'object'],
  ['user_sessions', 'found:profiles!user_sessions_user_id_fkey(name, role)', 'object'],
])('%s embeds %s as %s', async (table, select, kind) => {
  const { data, error } = await admin.from(table).select<string, { found: unknown }>(select)
  expect(error).toBeNull()
  const found = data?.map((row) => row.found).find(Boolean)
  expect(Array.isArray(found) ? 'list' : typeof found).toBe(kind)
})
