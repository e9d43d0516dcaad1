// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { backend, signedInClient } from '../../../src/testing/backend'
import { requireCaller } from '../_shared/caller.ts'
import { readGuardCard } from './guardCard.ts'

test('a picture that is replaced while the card is read makes no valid card', async () => {
  const settings: Record<string, string> = {
    SUPABASE_URL: backend.url,
    SUPABASE_ANON_KEY: backend.anonKey,
    SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey,
    AI_OFFLINE: '1',
  }
  vi.stubGlobal('Deno', { env: { get: (name: string) => settings[name] } })
  const officer = await signedInClient('officer')
  const token = (await officer.auth.getSession()).data.session?.access_token
  const caller = await requireCaller(new Request(backend.url, { headers: { authorization: `Bearer ${token}` } }))
  const upload = (side: string, content: string) =>
    officer.storage
      .from('guard_cards')
      .upload(`${caller.id}/${side}.jpg`, new Blob([content], { type: 'image/jpeg' }), {
        upsert: true,
      })
  await upload('front', 'front')
  await upload('back', 'back')

  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    if (String(request[0]).includes('guard_card_readings')) {
      vi.stubGlobal('fetch', fetch)
      expect((await upload('back', 'fake')).error).toBeNull()
    }
    return fetch(...request)
  })
  await readGuardCard({ imageBase64: btoa('front'), backImageBase64: btoa('back') }, caller)
  expect(await backend.sql('select valid from guard_card_readings')).toEqual([{ valid: false }])
  expect((await upload('back', 'back')).error).not.toBeNull()
})
