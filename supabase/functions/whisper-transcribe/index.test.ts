// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { backend, interceptRequests, signedInClient } from '../../../src/testing/backend'

test('silence stays silence, whatever the model makes of it', async () => {
  const settings: Record<string, string> = {
    SUPABASE_URL: backend.url,
    SUPABASE_ANON_KEY: backend.anonKey,
    SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey,
    GEMINI_API_KEY: 'key',
  }
  const serve = vi.fn<(handler: (request: Request) => Promise<Response>) => void>()
  vi.stubGlobal('Deno', { serve, env: { get: (name: string) => settings[name] } })
  await import('./index.ts')
  const officer = await signedInClient('officer')
  const token = (await officer.auth.getSession()).data.session?.access_token

  async function transcribe(...answers: (object | null)[]) {
    interceptRequests(({ url }) => {
      if (!url.host.startsWith('generativelanguage')) return
      const heard = answers.shift()
      const parts = heard ? [{ text: JSON.stringify(heard) }] : undefined
      return Response.json({ candidates: [{ content: { parts }, finishReason: 'STOP' }] })
    })
    const body = JSON.stringify({ audioBase64: 'AAAA', mimeType: 'audio/webm' })
    const request = new Request(backend.url, { method: 'POST', body, headers: { authorization: `Bearer ${token}` } })
    return (await serve.mock.calls[0]?.[0](request))?.json()
  }
  expect(await transcribe({ hasSpeech: false, text: 'Thank you for watching.' })).toEqual({ text: '' })
  expect(await transcribe({ hasSpeech: true, text: ' Gate closed. ' })).toEqual({ text: 'Gate closed.' })
  expect(await transcribe(null, { hasSpeech: true, text: 'Gate closed.' })).toEqual({ text: 'Gate closed.' })
  expect(await transcribe(null, null)).toEqual({ text: '' })
})
