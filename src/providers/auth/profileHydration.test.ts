import { expect, it } from 'vitest'
import { backend, signIn } from '../../testing/backend'
import type { User } from '../../types/user'
import type { AuthStore } from './authStore'
import { readCurrentUserTimeLogs } from './profileHydration'

it('gives officers all hours of their month, also of six visits a night', async () => {
  const { id } = await signIn('officer')
  await backend.sql('delete from time_logs')
  await backend.sql(
    `insert into time_logs (user_id, organization_id, date, start_time, end_time)
     select p.id, p.organization_id, start::date, start, start + interval '1 hour'
     from profiles p, generate_series(0, 21) as night, generate_series(1, 6) as visit,
       lateral (select now() - night * interval '1 day' - visit * interval '70 minutes') as times(start)
     where p.id = $1`,
    [id],
  )
  let user: Partial<User> = {}
  const changeUser = (_id: string, change: (user: User) => Partial<User>) => {
    user = change({} as User)
  }
  await readCurrentUserTimeLogs({ changeUser } as unknown as AuthStore, id)
  expect(user.timeLogs).toHaveLength(132)
})
