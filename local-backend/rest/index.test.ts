/*
 * Tests the REST interface from outside, through the Supabase client and, where a request must be
 * malformed or carry its own token, through plain `fetch`. One backend in memory serves the whole
 * run; its schema is made once and its rows are reset before each test. Expected ids and counts
 * therefore rest on the four people in `CONTENT`.
 */
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { type LocalBackend, startLocalBackend } from '../server.ts'

/**
 * `people_from` draws from a sequence, which makes its runs countable and also makes it fail where
 * writing is forbidden. Its two statements share a line because `runSql` cuts at a semicolon
 * followed by a line break.
 */
const SCHEMA = `
  create table public.teams (id int primary key, name text not null);
  create table public.people (
    id int primary key, name text unique, team_id int references public.teams, tags text[], data jsonb, is_new boolean
  );
  create sequence public.calls;
  create function public.people_from(p_first int, p_last int default 99) returns setof public.people language sql as
    $$ select nextval('public.calls'); select * from public.people where id between p_first and p_last $$;
  create function public.list_of_two() returns jsonb language sql as $$ select '[1, 2]'::jsonb $$;
  create function public.who() returns text language sql as $$ select current_user::text $$;
  create function public.numbers() returns table (number int) language sql as $$ select 7 $$;
  create function public.do_nothing() returns void language sql as $$ select $$;
  create function public.refuse() returns void language plpgsql as
    $$ begin raise exception 'Not today' using errcode = '42501'; end $$`
/**
 * The names hold what is easily mangled on the way: commas, quotes, parentheses, a leading space,
 * pattern signs, an empty text and null. Both tables are emptied in one statement, as Postgres
 * refuses to truncate `teams` alone while `people` refers to it.
 */
const CONTENT = `
  truncate public.people, public.teams;
  insert into public.teams values (1, 'Day'), (2, 'Night');
  insert into public.people values
    (1, 'Ana, "the (first)"', 1, '{a,b}', '{"level": "high", "at": {"x": [7]}}', true),
    (2, ' 50%_{off', 1, '{b}', '{"level": "low"}', false),
    (3, '', 2, null, null, null),
    (4, null, null, null, null, null)`

let backend: LocalBackend
let client: SupabaseClient

beforeAll(async () => {
  // Port 0 lets the system choose a free port; the tests take the address from `backend.url`.
  backend = await startLocalBackend({ port: 0, memory: true })
  await runSql(SCHEMA)
  client = createClient(backend.url, backend.serviceKey, {
    auth: { persistSession: false },
    realtime: { transport: WebSocket as never },
  })
})
beforeEach(() => runSql(CONTENT))
afterAll(() => backend.close())

/**
 * Sorted by id, since the expected lists are compared in order and SQL promises none by itself.
 */
const people = (columns = 'id') => client.from('people').select(columns).order('id')
const ids = (...numbers: number[]) => numbers.map((id) => ({ id }))

// The requests are functions because this table is built before `beforeAll` has set `client`. In
// the nested groups, row 2 passes the first part, and row 4 the second, since 4 is not below 4 and
// the negation turns that into a match. In the function with a default, `p_last` is 99, so rows 2
// to 4 come back and the filter drops row 4.
test.each<[string, () => PromiseLike<{ data: unknown; error: unknown }>, unknown]>([
  ['eq with every sign', () => people().eq('name', 'Ana, "the (first)"'), ids(1)],
  ['neq leaves out nulls', () => people().neq('id', 1).neq('name', ''), ids(2)],
  ['a range', () => people().gt('id', 1).lte('id', 3), ids(2, 3)],
  ['in with odd texts', () => people().in('name', [' 50%_{off', '']), ids(2, 3)],
  ['in of nothing', () => people().in('id', []), []],
  ['a value of 32 KB', () => people().eq('name', 'x'.repeat(32_000)), []],
  ['not in', () => people().not('id', 'in', '(1,2)'), ids(3, 4)],
  ['is and not is', () => people().not('name', 'is', null).is('is_new', null), ids(3)],
  ['ilike with escaped signs', () => people().ilike('name', '%50\\%\\_{OFF'), ids(2)],
  ['or with quoted values', () => people().or('name.ilike."%, \\"THE (f%",id.eq.4'), ids(1, 4)],
  ['nested groups', () => people().or('and(id.gt.1,id.lt.3),not.and(id.lt.4,id.gt.0)'), ids(2, 4)],
  ['lists and records', () => people().contains('tags', ['b']).contains('data', { level: 'low' }), ids(2)],
  ['a JSON path', () => people().in('data->>level', ['high', 'none']).eq('data->at->x->>0', 7), ids(1)],
  [
    'columns by other names and types',
    () => people('key:id::text, data->>level').lt('id', 3),
    [
      { key: '1', level: 'high' },
      { key: '2', level: 'low' },
    ],
  ],
  ['order with nulls', () => client.from('people').select('id').order('name', { nullsFirst: true }).limit(1), ids(4)],
  [
    'one embedded row by constraint, by column, and none',
    () => people('id, teams!people_team_id_fkey(name), team:team_id(id)').in('id', [1, 4]),
    [
      { id: 1, teams: { name: 'Day' }, team: { id: 1 } },
      { id: 4, teams: null, team: null },
    ],
  ],
  [
    'embedded lists with an order and a limit of their own',
    () =>
      client
        .from('teams')
        .select('name, people(id)')
        .order('id')
        .order('id', { referencedTable: 'people', ascending: false })
        .limit(1, { referencedTable: 'people' }),
    [
      { name: 'Day', people: ids(2) },
      { name: 'Night', people: ids(3) },
    ],
  ],
  ['rows picked by an embedded one', () => people('id, teams!inner()').eq('teams.name', 'Night'), ids(3)],
  ['a function with a default', () => client.rpc('people_from', { p_first: 2 }).select('id').lt('id', 4), ids(2, 3)],
  ['a function by address', () => client.rpc('list_of_two', {}, { get: true }), [1, 2]],
  ['a list as single value', () => client.rpc('list_of_two').single(), [1, 2]],
  ['a table of one column', () => client.rpc('numbers'), [{ number: 7 }]],
  ['a function without a result', () => client.rpc('do_nothing'), null],
])('reads %s', async (_, ask, expected) => {
  const { data, error } = await ask()
  // Checked before the data, so a failed request shows its error rather than a mere mismatch.
  expect(error).toBeNull()
  expect(data).toEqual(expected)
})

test('counts the whole result beside a page of it, and refuses a page past its end', async () => {
  // Both ends of a range are included and counting starts at 0: `page(2)` asks for positions 2 and
  // 3, which are ids 3 and 4.
  const page = (from: number) =>
    client
      .from('people')
      .select('id', { count: 'exact' })
      .order('id')
      .range(from, from + 1)
  expect(await page(2)).toMatchObject({ data: ids(3, 4), count: 4 })
  expect(await page(8)).toMatchObject({ status: 416, error: { code: 'PGRST103' } })
  // With `head` only the count comes back, without rows.
  expect(await client.from('people').select('*', { count: 'exact', head: true })).toMatchObject({
    data: null,
    count: 4,
  })
})

test('a function runs once, also when its rows are counted', async () => {
  const before = await runSql(`select nextval('public.calls')::int as number`)
  // The count is 4 although the limit lets one row through.
  expect(await client.rpc('people_from', { p_first: 1 }, { count: 'exact' }).limit(1)).toMatchObject({ count: 4 })
  const after = await runSql(`select nextval('public.calls')::int as number`)
  // The second measurement itself draws one number and the function another, which makes 2. A
  // further run for the count would make it 3.
  expect(Number(after[0]?.number) - Number(before[0]?.number)).toBe(2)
})

test('writes rows and gives them back with their relations', async () => {
  const table = client.from('people')
  // The two rows name different columns; what a row leaves out is stored as null.
  const added = await table
    .insert([
      { id: 5, team_id: 2 },
      { id: 6, data: [{ a: 1 }] },
    ])
    .select('id, data, teams(name)')
  expect(added.data).toEqual([
    { id: 5, data: null, teams: { name: 'Night' } },
    { id: 6, data: [{ a: 1 }], teams: null },
  ])
  // An empty list is a success that adds nothing, not an error.
  expect(await table.insert([])).toMatchObject({ status: 201, error: null })
  // Row 5 exists, so only the column sent is changed and `team_id` keeps its 2.
  expect((await table.upsert({ id: 5, name: 'New' }).select('name, team_id').single()).data).toEqual({
    name: 'New',
    team_id: 2,
  })
  // Row 5 is passed over and not returned; only the new row 7 is.
  const ignored = await table.upsert([{ id: 5, name: 'Newer' }, { id: 7 }], { ignoreDuplicates: true }).select('id')
  expect(ignored.data).toEqual(ids(7))
  // Rows 5, 6 and 7.
  expect(await table.update({ is_new: true }, { count: 'exact' }).gte('id', 5)).toMatchObject({ status: 204, count: 3 })
  // The three rows just updated, and row 1, which `CONTENT` marks as new.
  expect(await table.delete({ count: 'exact' }).eq('is_new', true)).toMatchObject({ count: 4 })
  expect((await table.update({ is_new: true }).eq('id', 99).select().maybeSingle()).data).toBeNull()
})

test('a write that fails half-way or hits too many rows leaves nothing behind', async () => {
  const table = client.from('people')
  // The second 9 clashes with the first, and row 8 must vanish along with them.
  const doubled = await table.insert([{ id: 8 }, { id: 9 }, { id: 9 }])
  expect(doubled).toMatchObject({ status: 409, error: { code: '23505' } })
  // Three rows match where `single` allows one. The refusal has to undo the update too, not just
  // withhold the rows.
  const tooMany = await table.update({ name: null }).lte('id', 3).select().single()
  expect(tooMany).toMatchObject({ status: 406, error: { code: 'PGRST116' } })
  const { data } = await people('id, name')
  expect(data).toHaveLength(4)
  // Still the empty text: had the update stayed, the name would be null.
  expect(data?.[2]).toEqual({ id: 3, name: '' })
})

// Codes that start with `PGRST` are the interface's own, the others come from Postgres. The last
// case fails because `people_from` calls `nextval`, which a read-only transaction refuses.
test.each<[request: string, status: number, code: string, body?: string]>([
  ['GET people?id=1', 400, 'PGRST100'],
  ['GET people?id=near.1', 400, 'PGRST100'],
  ['GET people?select=id,(', 400, 'PGRST100'],
  ['GET people?or=(id.eq.1', 400, 'PGRST100'],
  ['GET people?limit=many', 400, 'PGRST100'],
  ['GET people?id=eq.one', 400, '22P02'],
  ["GET people?id=eq.1');drop table people;--", 400, '22P02'],
  ['GET people?na%00me=eq.1', 400, '22P05'],
  ['GET people?select=age', 400, '42703'],
  ['GET people?age=eq.1', 400, '42703'],
  ['GET people?select=id,sites(id)', 400, 'PGRST200'],
  ['GET animals', 404, 'PGRST205'],
  ['GET %E0%A4%A', 404, 'PGRST205'],
  ['POST people', 400, 'PGRST102', '{"id":'],
  ['POST people', 400, 'PGRST204', '{"id":10,"age":1}'],
  ['PATCH people?id=eq.1', 400, 'PGRST204', '{"age":1}'],
  ['POST people', 409, '23503', '{"id":10,"team_id":3}'],
  ['POST animals', 404, 'PGRST205', '{"id":1}'],
  ['POST rpc/people_from', 404, 'PGRST202', '{"first":1}'],
  ['POST rpc/refuse', 403, '42501', '{}'],
  ['GET rpc/people_from?p_first=1', 405, '25006'],
])('%s is answered with %i %s', async (request, status, code, body) => {
  // Divides at the first space only, so that further spaces stay in the path, as in the case with
  // `drop table`.
  const [method = '', path] = request.split(/ (.*)/s)
  const headers = { apikey: backend.serviceKey, 'Content-Type': 'application/json' }
  const answer = await fetch(`${backend.url}/rest/v1/${path}`, { method, body, headers })
  const failure = (await answer.json()) as Record<string, unknown>
  expect([answer.status, failure.code]).toEqual([status, code])
  // The four keys are present even when `details` or `hint` has no value; they are then null.
  expect(Object.keys(failure).sort()).toEqual(['code', 'details', 'hint', 'message'])
  // No refused request may have added or removed a row.
  expect((await people()).data).toHaveLength(4)
})

test('bad tokens are refused, and no token gives more than its known role', async () => {
  // Gives the database role that the request ran under, or the status and code of its refusal. The
  // request has no body, which counts as a call without arguments.
  const ask = async (token: string) => {
    const headers = { Authorization: `Bearer ${token}` }
    const answer = await fetch(`${backend.url}/rest/v1/rpc/who`, { method: 'POST', headers })
    const body = await answer.json()
    return answer.ok ? body : [answer.status, (body as { code: string }).code]
  }
  const { keys } = backend.context
  const [header, , signature] = backend.anonKey.split('.')
  // Claims a higher role but is sent with the signature of the anonymous key, which was made for
  // other content.
  const raised = Buffer.from(JSON.stringify({ role: 'service_role' })).toString('base64url')
  expect(await ask('nonsense')).toEqual([401, 'PGRST301'])
  expect(await ask(`${header}.${raised}.${signature}`)).toEqual([401, 'PGRST301'])
  // `exp` counts in seconds, so this token ran out one second ago.
  expect(await ask(keys.sign({ role: 'authenticated', exp: Date.now() / 1000 - 1 }))).toEqual([401, 'PGRST301'])
  expect(await ask(keys.sign({ role: 'authenticated' }))).toBe('authenticated')
  // Properly signed, yet `postgres` is not a role that a token may choose, so the request falls
  // back to `anon`.
  expect(await ask(keys.sign({ role: 'postgres' }))).toBe('anon')
})

/**
 * Works as the owner, past the REST interface. The statements run one by one in a single
 * transaction, and only the rows of the last are returned.
 */
async function runSql(sql: string): Promise<Record<string, unknown>[]> {
  return backend.context.database.ownerTransaction(async (transaction) => {
    let rows: Record<string, unknown>[] = []
    for (const statement of sql.split(/;\n/)) rows = (await transaction.query(statement)).rows
    return rows
  })
}
