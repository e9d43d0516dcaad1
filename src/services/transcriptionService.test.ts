import { beforeEach, expect, it } from 'vitest'
import { interceptRequests, signedInClient, signIn, trackRequests } from '../testing/backend'
import { postFunction } from '../testing/functions'
import { transcribeAudio } from './transcriptionService'

const recording = new Blob(['speech'])
const transcribe = () => transcribeAudio(recording, 'audio/webm;codecs=opus')
const answerWith = (...answers: Response[]) =>
  interceptRequests(({ url }) => (url.pathname.endsWith('/whisper-transcribe') ? answers.shift() : undefined))
const refuse = (status: number, body = '') => new Response(body, { status })

beforeEach(async () => void (await signIn('officer')))

it('gives the text of a recording', async () => {
  expect(await transcribe()).toBe('All doors on the ground floor are locked.')
})

it('renews a refused session once', async () => {
  answerWith(refuse(401))
  const requests = await trackRequests(async () => {
    expect(await transcribe()).toMatch(/locked/)
  })
  expect(requests.filter((request) => request.includes('whisper') || request.includes('token'))).toHaveLength(3)
  answerWith(refuse(401), refuse(401))
  await expect(transcribe()).rejects.toThrow('Authentication failed. Please log out and log back in.')
})

it.each([
  ['Too many requests. Please wait a moment.', refuse(429)],
  ['The recording is too long.', refuse(413, '{"error":"The recording is too long."}')],
  ['Transcription failed. Please try again.', refuse(502, '<h1>Bad gateway</h1>')],
])('says "%s"', async (message, answer) => {
  answerWith(answer)
  await expect(transcribe()).rejects.toThrow(message)
})

it('refuses what the model cannot hear', async () => {
  await expect(transcribeAudio(recording, 'audio/midi')).rejects.toThrow('This kind of recording')
  const recordingOf16Mb = { audioBase64: 'A'.repeat(21_400_000), mimeType: 'audio/mp4' }
  expect(await postFunction('whisper-transcribe', recordingOf16Mb, await signedInClient('officer'))).toMatchObject({
    status: 413,
    body: { error: expect.stringContaining('too long') },
  })
})

it('tells of a missing connection in plain words', async () => {
  interceptRequests(() => 'cut')
  await expect(transcribe()).rejects.toThrow('Unable to connect')
})
