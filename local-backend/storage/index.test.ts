import { connect } from 'node:net'
import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'

const VIDEO = { contentType: 'video/mp4' }

let officer: SupabaseClient
let folder: string

beforeAll(async () => {
  officer = await signedInClient('officer')
  const { data } = await officer.auth.getUser()
  const { data: profile } = await officer.from('profiles').select('organization_id').eq('id', data.user?.id).single()
  folder = `${data.user?.id}/${profile?.organization_id}`
})

test('keeps files that arrive as a form or as bare bytes, and replaces them only when asked to', async () => {
  const files = officer.storage.from('chat_media')
  const path = `${folder}/general/photo 1.jpg`
  const photo = new Blob(['first'], { type: 'image/jpeg' })
  expect((await files.upload(path, photo)).data?.path).toBe(path)
  expect((await files.upload(path, photo)).error).toMatchObject({ statusCode: '409' })
  expect((await files.upload(path, 'second', { contentType: 'image/png', upsert: true })).error).toBeNull()

  const { data } = await files.download(path)
  expect(await data?.text()).toBe('second')
  expect(data?.type).toBe('image/png')
})

test('takes an upload with nothing but the access token, as the app sends it to show the progress', async () => {
  const { data } = await officer.auth.getSession()
  const response = await fetch(`${backend.url}/storage/v1/object/chat_media/${folder}/general/clip.mp4`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${data.session?.access_token}`,
      'x-upsert': 'true',
      'content-type': 'video/mp4',
    },
    body: 'film',
  })
  expect(response.status).toBe(200)
})

test('lets people write into their own folder only, and strangers read nothing', async () => {
  const [admin, stranger] = await Promise.all([signedInClient('admin'), signedInClient('otherAdmin')])
  const path = `${folder}/incidents/evidence.mp4`
  await officer.storage.from('incidents').upload(path, 'film', VIDEO)

  const refused = await stranger.storage.from('incidents').upload(`${folder}/incidents/planted.mp4`, 'film', VIDEO)
  expect(refused.error).toMatchObject({ statusCode: '403' })
  expect((await stranger.storage.from('incidents').download(path)).error).not.toBeNull()
  expect((await stranger.storage.from('incidents').createSignedUrl(path, 60)).error?.message).toBe('Object not found')
  expect((await stranger.storage.from('incidents').remove([path])).data).toEqual([])
  expect((await admin.storage.from('incidents').createSignedUrls([path, 'x/none.mp4'], 60)).data).toMatchObject([
    { path, error: null, signedUrl: expect.stringContaining('token=') },
    { path: 'x/none.mp4', error: expect.any(String), signedUrl: null },
  ])
})

test('holds the limits of the bucket', async () => {
  const avatars = officer.storage.from('avatars')
  const large = new Blob([new Uint8Array(5_242_881)], { type: 'image/png' })
  expect((await avatars.upload(`${folder}/large.png`, large)).error).toMatchObject({ statusCode: '413' })
  const page = new Blob(['<script>'], { type: 'text/html' })
  expect((await avatars.upload(`${folder}/page.html`, page)).error).toMatchObject({ statusCode: '415' })
  expect((await avatars.list(folder)).data).toEqual([])
})

test('a signed address serves parts of a video without a sign-in, and stops when its time is over', async () => {
  const path = `${folder}/general/long.mp4`
  const files = officer.storage.from('chat_media')
  await files.upload(path, '0123456789', VIDEO)
  const { data } = await files.createSignedUrl(path, 1)
  const url = String(data?.signedUrl)
  const part = await fetch(url, { headers: { range: 'bytes=2-4' } })
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([206, 'bytes 2-4/10', '234'])
  expect((await fetch(url.replace('long.mp4', 'clip.mp4'))).status).toBe(400)

  await new Promise((resolve) => setTimeout(resolve, 2000))
  expect((await fetch(url)).status).toBe(400)
})

test('lists folders and files, and removes files for good', async () => {
  const cards = officer.storage.from('guard_cards')
  const photo = new Blob(['x'], { type: 'image/jpeg' })
  await cards.upload(`${folder}/front_9.jpg`, photo)
  await cards.upload(`${folder}/certs/9_first-aid.jpg`, photo)
  const { data } = await cards.list(folder, { search: 'c' })
  expect(data).toMatchObject([{ name: 'certs', id: null }])

  expect((await cards.remove([`${folder}/front_9.jpg`])).data).toHaveLength(1)
  expect((await cards.download(`${folder}/front_9.jpg`)).error).not.toBeNull()
})

test('an upload that breaks off leaves nothing behind', async () => {
  const { data } = await officer.auth.getSession()
  const path = `${folder}/general/cut.mp4`
  const { hostname, port } = new URL(backend.url)
  const socket = connect(Number(port), hostname)
  socket.write(
    `POST /storage/v1/object/chat_media/${path} HTTP/1.1\r\nHost: ${hostname}\r\nContent-Type: video/mp4\r\n` +
      `Authorization: Bearer ${data.session?.access_token}\r\nContent-Length: 1000\r\n\r\nhalf`,
  )
  await new Promise((resolve) => setTimeout(resolve, 200))
  socket.destroy()
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect((await officer.storage.from('chat_media').download(path)).error?.message).toBe('Object not found')
})
