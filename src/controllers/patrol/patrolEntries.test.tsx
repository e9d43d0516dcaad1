import { AuthRetryableFetchError } from '@supabase/auth-js'
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { findHeading } from '../../components/timeline/entryHeading'
import type { OfflineService } from '../../services/offlineService'
import { backend, holdAnswers, interceptRequests, signIn } from '../../testing/backend'
import { kill, openPage } from '../../testing/offlinePage'
import { addShift, findPerson, readRow } from '../../testing/rows'
import type { IncidentSubmission } from '../../types/patrolEntry'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { findEntryMedia } from '../../utils/entryMedia'
import { wait } from '../../utils/wait'

const PHOTO = `data:image/jpeg;base64,${btoa('a photo')}`
const FIX = { lat: 37.8, lng: -122.2, accuracy: 10 }

let page: OfflineService
let user: User
let site: Site
let shiftId: string
let patrol: Awaited<ReturnType<typeof startPatrol>>

beforeAll(async () => {
  const officer = await findPerson('officer')
  user = { id: officer.id, organizationId: officer.organizationId, name: 'Marcus Webb', role: 'GUARD' }
  const checkpoint = await readRow<{ id: string; site_id: string; name: string }>(
    "select id, site_id, name from checkpoints where name = 'Site Gate'",
  )
  site = { id: checkpoint.site_id, name: 'Harbor', checkpoints: [checkpoint] } as unknown as Site
  shiftId = await addShift(officer, Date.now(), site.id)
})

beforeEach(async () => {
  await backend.sql('delete from log_entries')
  page = await openPage()
  await signIn('officer')
  patrol = await startPatrol()
})

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/** The officer's actions as the patrol screen has them, on a new page. */
async function startPatrol() {
  const [{ ToastProvider, useToast }, { useGuardLogs }, { usePatrolSheets }, { usePatrolActions }, { usePatrolMedia }] =
    await Promise.all([
      import('../../providers/ToastProvider'),
      import('./useGuardLogs'),
      import('./usePatrolSheets'),
      import('./usePatrolActions'),
      import('./usePatrolMedia'),
    ])
  const shiftStartTime = Date.now()
  const markCheckpointScanned = vi.fn()
  const { result } = renderHook(
    () => {
      const timeline = useGuardLogs(user.id, shiftStartTime, shiftId)
      const sheets = usePatrolSheets(user.id)
      const work = {
        ...{ user, site, shiftId, shiftStartTime, sheets, markCheckpointScanned, batteryLevel: 80 },
        ...{ addLog: timeline.addLog, removeLog: timeline.removeLog, setStatus: () => {} },
        currentLocation: { ...FIX, timestamp: shiftStartTime },
        performManualCheckIn: async () => ({ success: false as const, error: 'No fix' }),
        askPatrolAgent: async () => ({ response: 'Out of reach', mode: 'local' as const }),
      }
      return { timeline, sheets, toast: useToast(), ...usePatrolActions(work), ...usePatrolMedia(work) }
    },
    { wrapper: ToastProvider },
  )
  return { result, markCheckpointScanned }
}

const incident = (severity: IncidentSubmission['severity']): IncidentSubmission => ({
  ...{ category: 'FIRE', severity, description: 'Smoke in the cellar', actionTaken: 'Called 911' },
  ...{ photos: [], videos: [] },
})
const ACTIONS = {
  SCAN: () => patrol.result.current.handleScanComplete(site.checkpoints[0]?.id ?? ''),
  INCIDENT: async () => void (await patrol.result.current.handleIncidentSubmit(incident('LOW'))),
  OBSERVATION: () => patrol.result.current.handleObservation('A door stands open', 'safety'),
  SYSTEM: () => patrol.result.current.handleCheckInSubmit(' all quiet ', { ...FIX, timestamp: Date.now() }),
  IMAGE: () => patrol.result.current.handleImageAnalysis(PHOTO, 'back door'),
}
const readTimeline = () => patrol.result.current.timeline.logs
const readToasts = () => patrol.result.current.toast.toasts.map(({ title }) => title)
const readRows = (ids: string[]) =>
  backend.sql<{ id: string; type: string; shift_id: string; metadata: Record<string, unknown> }>(
    'select * from log_entries where id = any ($1) order by timestamp, id',
    [ids],
  )
const failEntries = (fault: 'cut' | 'cut-after' | (() => Response)) =>
  interceptRequests(({ url, method }) => {
    if (method !== 'POST' || !url.pathname.endsWith('/log_entries')) return undefined
    return typeof fault === 'function' ? fault() : fault
  })
const refuse = (status: number, code = '') => Response.json({ code, message: 'Not now' }, { status })

describe('what an officer records', () => {
  it.each<[string, Parameters<typeof failEntries>[0], string[]]>([
    ['without a connection', 'cut', []],
    ['when the answer is lost', 'cut-after', []],
    ['while the backend is busy', () => refuse(429), []],
    ['while the backend is broken', () => refuse(503), []],
    ['after the session has expired', () => refuse(401, 'PGRST301'), ['Session Expired']],
  ])('%s waits and arrives once, as what it was', async (_, fault, toasts) => {
    failEntries(fault)
    for (const act_ of Object.values(ACTIONS)) await act(act_)
    expect([...new Set(readToasts())]).toEqual(toasts)
    const entries = readTimeline()
    expect(entries.map(({ type }) => type).sort()).toEqual(Object.keys(ACTIONS).sort())
    expect(patrol.markCheckpointScanned).toHaveBeenCalledOnce()
    expect(entries.every(({ id }) => page.holdsEntry(id))).toBe(true)

    interceptRequests(null)
    await vi.waitFor(async () => expect((await page.syncAll()).remaining).toBe(0), { timeout: 10_000 })
    const identify = ({ id, type }: { id: string; type: string }) => `${type} ${id}`
    const rows = await readRows(entries.map(({ id }) => id))
    expect(rows.map(identify).sort()).toEqual(entries.map(identify).sort())
    expect(new Set(rows.map((row) => row.shift_id))).toEqual(new Set([shiftId]))
  })

  it('dates a check-in by its completion, however long its sheet stood open', async () => {
    const opened = Date.now()
    const completed = opened + 25 * 60_000
    vi.spyOn(Date, 'now').mockReturnValue(completed)
    await act(() => patrol.result.current.handleCheckInSubmit('A fight', { ...FIX, timestamp: opened }))
    const entry = readTimeline().at(-1)
    expect(entry?.timestamp).toBe(completed)
    expect(entry && findHeading(entry, 'checkIn')?.text, 'nobody knows where').toBe('Checked In')
  })

  it('leaves one event beside each entry that names it, when all is well', async () => {
    for (const act_ of Object.values(ACTIONS)) await act(act_)
    const ids = readTimeline().map(({ id }) => id)
    expect(await readRows(ids)).toHaveLength(5)
    const readPairs = async () =>
      (
        await backend.sql<{ id: string }>(
          `select metadata->>'originalLogId' as id from shift_events where shift_id = $1 and metadata ? 'originalLogId'`,
          [shiftId],
        )
      ).map(({ id }) => id)
    await vi.waitFor(async () =>
      expect((await readPairs()).filter((id) => ids.includes(id)).sort()).toEqual(ids.sort()),
    )
  })

  it.each(Object.keys(ACTIONS) as (keyof typeof ACTIONS)[])(
    'is refused (%s) where neither the network nor the device takes it',
    async (name) => {
      failEntries('cut')
      vi.spyOn(page, 'whenSaved').mockResolvedValue(false)
      vi.spyOn(page, 'syncAll').mockResolvedValue({ success: false } as never)
      act(() => patrol.result.current.sheets.setShowIncidentModal(true))
      await act(() => expect(ACTIONS[name]()).rejects.toThrow())
      expect(readToasts()).toHaveLength(1)
      expect(readTimeline().filter(({ type }) => type !== 'SYSTEM')).toEqual([])
      expect(page.getStatus().queueSize).toBe(0)
      expect(patrol.result.current.sheets.showIncidentModal).toBe(true)
    },
  )
})

it('confirms a scan from too far away with its doubt, and nothing after it', async () => {
  const position = { verified: false, withinRange: false, distanceMeters: 400, gpsAccuracy: 10, message: 'Too far' }
  await act(() => patrol.result.current.handleScanComplete(site.checkpoints[0]?.id ?? '', position))
  expect(patrol.result.current.sheets.scanDoubt).toBe('400m away')
  await act(ACTIONS.SYSTEM)
  expect(patrol.result.current.sheets.scanDoubt).toBeUndefined()
})

it('takes no scan that the backend refuses for good', async () => {
  failEntries(() => refuse(400, '22P02'))
  await act(() => expect(ACTIONS.SCAN()).rejects.toThrow())
  expect(readToasts()).toEqual(['Scan failed to save. Please try scanning again.'])
  expect(patrol.markCheckpointScanned).not.toHaveBeenCalled()
  expect(page.getStatus().queueSize).toBe(0)
})

it('tells of a scan that is refused only after the scanner has closed', async () => {
  failEntries('cut')
  await act(ACTIONS.SCAN)
  expect(readTimeline()).toMatchObject([{ type: 'SCAN' }])
  failEntries(() => refuse(400, '22P02'))
  await act(() => vi.waitFor(async () => expect((await page.syncAll()).failed).toBe(1)))
  expect(readToasts()).toEqual(['The scan of Site Gate failed to save. Please scan it again.'])
  expect(readTimeline().map(({ type }) => type)).toEqual(['SYSTEM'])
})

it('shows after a restart what only the queue still knows, and marks it until it has arrived', async () => {
  failEntries('cut')
  await act(ACTIONS.INCIDENT)
  const [entry] = readTimeline()
  await page.whenSaved()
  cleanup()
  kill(page)
  // Browsers write it to disk seconds later.
  localStorage.clear()
  page = await openPage()
  await signIn('officer')
  patrol = await startPatrol()
  const readMarks = () => patrol.result.current.timeline.queuedIds
  await vi.waitFor(() => expect(readMarks()).toEqual([entry?.id]))
  expect(readTimeline()).toMatchObject([{ id: entry?.id, type: 'INCIDENT', content: entry?.content }])
  interceptRequests(null)
  await act(() => vi.waitFor(async () => expect((await page.syncAll()).remaining).toBe(0)))
  expect(readMarks()).toEqual([])
})

async function probe() {
  const { ConnectivityService } = await import('../../services/connectivityService')
  const connectivity = new ConnectivityService()
  interceptRequests(() => 'cut')
  await connectivity.forceCheck()
  interceptRequests(null)
  await connectivity.forceCheck()
  connectivity.destroy()
}
it.each([
  ['once the backend answers', probe],
  ['as soon as the network is back', () => void window.dispatchEvent(new Event('online'))],
])('takes a scan after a dead spot in which the session ran out, and sends it %s', async (_, comeBack) => {
  const { requireBackendClient } = await import('../../services/backendClient')
  const { auth } = requireBackendClient()
  const [key = '', text = ''] = Object.entries(localStorage).find(([name]) => name.endsWith('-auth-token')) ?? []
  const session = JSON.parse(text)
  localStorage.setItem(key, JSON.stringify({ ...session, expires_at: 1 }))
  // As the client library leaves it after half a minute of vain attempts.
  const result = { data: null, error: new AuthRetryableFetchError('Failed to fetch', 0) }
  const lastRefreshFailure = { refreshToken: session.refresh_token, result, expiresAt: Date.now() + 60_000 }
  Object.assign(auth, { lastRefreshFailure })
  await act(ACTIONS.SCAN)
  expect(readToasts()).toEqual([])
  expect(page.getStatus().pendingScans).toBe(1)

  await comeBack()
  await vi.waitFor(async () => expect((await page.syncAll()).remaining).toBe(0), 15_000)
})

it('has a fire on disk before it is sent, and tells the administrators once, however often that breaks off', async () => {
  const faults = ['cut', 'cut-after', 'cut-after'] as const
  let attempts = 0
  let wasHeld = false
  interceptRequests(({ url, method }) => {
    if (method !== 'POST') return undefined
    if (url.pathname.endsWith('/log_entries')) wasHeld ||= page.getStatus().pendingIncidents === 1
    return url.pathname.endsWith('/raise-alert') ? faults[attempts++] : undefined
  })
  await act(async () => expect(await patrol.result.current.handleIncidentSubmit(incident('CRITICAL'))).toBe('waiting'))
  expect(wasHeld).toBe(true)
  expect(page.getStatus().pendingCalls).toBe(1)
  await vi.waitFor(async () => expect((await page.syncAll()).remaining).toBe(0), { timeout: 15_000 })
  const [entry] = readTimeline()
  const alerts = await backend.sql("select * from admin_alerts where metadata->>'incidentId' = $1", [entry?.id])
  expect(alerts).toMatchObject([
    { id: entry?.id, type: 'EMERGENCY', details: 'Marcus Webb at Harbor: Smoke in the cellar' },
  ])
})

it('says so when a call for help can be told to nobody', async () => {
  const setOthers = (areActive: boolean) =>
    backend.sql("update profiles set is_active = $1 where email <> 'officer@demo.test'", [areActive])
  await setOthers(false)
  await act(() => patrol.result.current.handleIncidentSubmit(incident('CRITICAL')))
  await vi.waitFor(() => expect(readToasts()).toContain('Nobody Could Be Told'), 5000)
  await setOthers(true)
  await act(() => patrol.result.current.handleIncidentSubmit(incident('CRITICAL')))
  await vi.waitFor(async () => expect((await page.syncAll()).remaining).toBe(0), 5000)
  expect(readToasts().filter((title) => title === 'Nobody Could Be Told')).toHaveLength(1)
})

it('keeps photos and videos that cannot go up, and completes their entry later', async () => {
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  failEntries('cut')
  const video = new File(['a video'], 'a.mp4', { type: 'video/mp4' })
  await act(() =>
    patrol.result.current.handleMultiImageAnalysis([PHOTO, PHOTO], 'back door', undefined, undefined, [video]),
  )
  const [entry] = readTimeline()
  expect(entry).toMatchObject({
    content: '2 Images + 1 Video Uploaded: "back door"',
    metadata: { isUploadPending: true, images: [PHOTO, PHOTO] },
  })
  online.mockReturnValue(true)
  interceptRequests(null)
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  expect(await uploadWaitingMedia()).toBe(false)
  await page.syncAll()
  // After the first photo the line breaks off again.
  let uploads = 0
  interceptRequests(({ url }) => (url.pathname.includes('/chat_media/') && uploads++ > 0 ? 'cut' : undefined))
  expect(await uploadWaitingMedia()).toBe(false)
  // The entry is completed, but the phone does not hear of it; by then the shift may be closed to its officer.
  interceptRequests(({ method }) => (method === 'PATCH' ? 'cut-after' : undefined))
  expect(await uploadWaitingMedia()).toBe(true)
  const { metadata } = await readRow<{ metadata: Record<string, string[]> }>(
    'select metadata from log_entries where id = $1',
    [entry?.id],
  )
  const { storagePaths = [], videoStoragePaths = [] } = metadata
  expect(metadata).toMatchObject({ videoCount: 1 })
  expect(metadata).not.toHaveProperty('isUploadPending')
  expect([storagePaths.length, videoStoragePaths.length]).toEqual([2, 1])
  const paths = [...storagePaths, ...videoStoragePaths]
  expect(await backend.sql('select from storage.objects where name = any ($1)', [paths])).toHaveLength(3)
})

it('refuses a photo that neither the network nor the device takes', async () => {
  const { waitingMediaStore } = await import('../../services/media/waitingMediaStore')
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  vi.spyOn(waitingMediaStore, 'settle').mockResolvedValue(false)
  await act(() => expect(ACTIONS.IMAGE()).rejects.toThrow('no room left'))
})

it('sends a severe incident without its photos from a phone that has no room for them', async () => {
  const { waitingMediaStore } = await import('../../services/media/waitingMediaStore')
  vi.spyOn(waitingMediaStore, 'settle').mockResolvedValue(false)
  const submit = (severity: IncidentSubmission['severity']) =>
    patrol.result.current.handleIncidentSubmit({ ...incident(severity), waitingFiles: [PHOTO] })
  await act(() => expect(submit('LOW')).rejects.toThrow('no room left'))
  await act(async () => void (await submit('CRITICAL')))
  expect(readToasts()).toContain('Photos Not Saved')
  const [row] = await vi.waitFor(async () => {
    const rows = await readRows(readTimeline().map(({ id }) => id))
    expect(rows.filter(({ type }) => type === 'INCIDENT')).toHaveLength(1)
    return rows.filter(({ type }) => type === 'INCIDENT')
  })
  expect(row?.metadata).not.toHaveProperty('isUploadPending')
})

it('sends the evidence of incidents first, then the oldest photos', async () => {
  const { readWaitingMedia, waitingMediaStore } = await import('../../services/media/waitingMediaStore')
  const media = { userId: user.id, folder: '', files: [] }
  waitingMediaStore.put('queue', { ...media, id: 'a', timestamp: 2 })
  waitingMediaStore.put('queue', { ...media, id: 'b', timestamp: 1 })
  waitingMediaStore.put('queue', { ...media, id: 'c', timestamp: 3, bucket: 'incidents' })
  expect((await readWaitingMedia()).map(({ id }) => id)).toEqual(['c', 'b', 'a'])
})

it('lets no video hold up the photos that were taken after it', async () => {
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  failEntries('cut')
  const video = new File(['a video'], 'a.mp4', { type: 'video/mp4' })
  await act(() => patrol.result.current.handleMultiImageAnalysis([], 'smoke', undefined, undefined, [video]))
  await act(() => ACTIONS.IMAGE())
  const photo = readTimeline().find(({ content }) => content.includes('back door'))
  online.mockReturnValue(true)
  interceptRequests(null)
  const finishVideo = holdAnswers('.mp4')
  await vi.waitFor(async () => expect((await page.syncAll()).remaining).toBe(0), 5000)
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  const uploading = uploadWaitingMedia()
  await vi.waitFor(async () => {
    const [row] = await readRows([String(photo?.id)])
    expect(row?.metadata).toMatchObject({ storagePath: expect.any(String) })
  }, 5000)
  finishVideo()
  await uploading
})

it('leaves the photos of a colleague alone, however long they wait on the phone', async () => {
  const { readWaitingMedia, waitingMediaStore } = await import('../../services/media/waitingMediaStore')
  const [id, userId] = [crypto.randomUUID(), crypto.randomUUID()]
  const timestamp = Date.now() - 30 * 86_400_000
  waitingMediaStore.put('queue', { id, timestamp, userId, folder: '', files: [PHOTO] })
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  await uploadWaitingMedia()
  expect(await readWaitingMedia()).toHaveLength(1)
})

it.each([1, 2])('brings %s photo(s) home whose app was ended while they went up', async (count) => {
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) =>
    String(request[0]).includes('/storage/') ? new Promise(() => {}) : fetch(...request),
  )
  const { handleImageAnalysis, handleMultiImageAnalysis } = patrol.result.current
  void (count === 1 ? handleImageAnalysis(PHOTO, 'back door') : handleMultiImageAnalysis([PHOTO, PHOTO], 'back door'))
  const { readWaitingMedia, waitingMediaStore } = await import('../../services/media/waitingMediaStore')
  await vi.waitFor(async () => expect(await readWaitingMedia()).toHaveLength(1))
  await waitingMediaStore.settle()
  cleanup()
  kill(page)
  page = await openPage()
  vi.stubGlobal('fetch', fetch)
  const { forwardOfflineLogs } = await import('../../services/offlineLogService')
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  await forwardOfflineLogs()
  expect((await page.syncAll()).remaining).toBe(0)
  expect(await uploadWaitingMedia()).toBe(true)
  const entries = await backend.sql<{ content: string; metadata: object }>(
    "select * from log_entries where type = 'IMAGE'",
  )
  expect(entries).toHaveLength(1)
  expect(findEntryMedia(entries[0] as never)).toHaveLength(count)
  expect(entries[0]?.metadata).not.toHaveProperty('isUploadPending')
})

it('sends a photo only once over a line that is too slow to wait for', async () => {
  const countFiles = async () => (await backend.sql('select from storage.objects')).length
  const before = await countFiles()
  let askedCount = 0
  interceptRequests(({ url }) => {
    if (url.pathname.endsWith('/gemini-api')) askedCount++
    return undefined
  })
  const finishUpload = holdAnswers('/object/chat_media/')
  await act(() => ACTIONS.IMAGE())
  const [entry] = readTimeline()
  expect(entry?.metadata).toMatchObject({ isUploadPending: true })
  // The assistant would take the line from it.
  expect(askedCount).toBe(0)

  finishUpload()
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  await vi.waitFor(async () => expect(await uploadWaitingMedia()).toBe(true))
  await vi.waitFor(() => expect(askedCount).toBe(1))
  const [row] = await readRows([String(entry?.id)])
  expect(row?.metadata).toMatchObject({ storagePath: expect.any(String) })
  expect(await countFiles()).toBe(before + 1)
})

it('shows the assistant the small picture: whole ones would hold up the evidence', async () => {
  const small = btoa('a small photo')
  vi.doMock('../../utils/imageValidation', () => ({ compressDataUrl: async () => `data:image/jpeg;base64,${small}` }))
  const shown: string[] = []
  interceptRequests(({ url, body }) => {
    if (!url.pathname.endsWith('/gemini-api')) return undefined
    shown.push(String(body))
    return Response.json({ text: 'A door' })
  })
  await act(() => ACTIONS.IMAGE())
  await act(() => patrol.result.current.handleMultiImageAnalysis([PHOTO], 'back door'))
  vi.doUnmock('../../utils/imageValidation')
  expect(shown).toEqual([expect.stringContaining(small), expect.stringContaining(small)])
  expect(shown.join()).not.toContain(btoa('a photo'))
})

it('reports an incident whose evidence still waits for a network, and completes it later', async () => {
  const video = new File(['a video'], 'a.mp4', { type: 'video/mp4' })
  await act(() =>
    patrol.result.current.handleIncidentSubmit({
      ...incident('LOW'),
      photos: ['x/1.jpg'],
      waitingFiles: [PHOTO, video],
    }),
  )
  const [entry] = readTimeline()
  expect(entry?.metadata).toMatchObject({ photos: ['x/1.jpg', PHOTO] })
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  expect(await uploadWaitingMedia()).toBe(true)
  const [row] = await readRows([String(entry?.id)])
  expect(row?.metadata).toMatchObject({ photos: ['x/1.jpg', expect.any(String)], videos: [expect.any(String)] })
  expect(row?.metadata).not.toHaveProperty('waitingFiles')
  expect(row?.metadata).not.toHaveProperty('isUploadPending')
})

it('brings the evidence home that has waited for its officer on the phone for three weeks', async () => {
  const { readWaitingMedia, waitingMediaStore } = await import('../../services/media/waitingMediaStore')
  const timestamp = Date.now() - 21 * 86_400_000
  const { id } = await readRow<{ id: string }>(
    `insert into log_entries (user_id, organization_id, type, content, audience, timestamp, created_at, metadata)
     values ($1, $2, 'INCIDENT', 'A broken door', 'both', $3, $3, '{"photos": [], "isUploadPending": true}') returning id`,
    [user.id, user.organizationId, new Date(timestamp).toISOString()],
  )
  waitingMediaStore.put('queue', { id, timestamp, userId: user.id, folder: '', bucket: 'incidents', files: [PHOTO] })
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  await uploadWaitingMedia()
  expect(await readWaitingMedia()).toHaveLength(0)
  const [row] = await readRows([id])
  expect(row?.metadata).toEqual({ photos: [expect.any(String)], videos: [] })
})

it('calls for help although the app ends while the evidence is written to the device', async () => {
  const { waitingMediaStore } = await import('../../services/media/waitingMediaStore')
  const writing = vi.spyOn(waitingMediaStore, 'settle').mockReturnValue(new Promise(() => {}))
  const putting = vi.spyOn(waitingMediaStore, 'put').mockImplementation(() => {})
  void patrol.result.current.handleIncidentSubmit({ ...incident('CRITICAL'), waitingFiles: [PHOTO] })
  await vi.waitFor(() => expect(writing).toHaveBeenCalled())
  await wait(100)
  writing.mockRestore()
  putting.mockRestore()
  cleanup()
  kill(page)
  page = await openPage()
  const { forwardOfflineLogs } = await import('../../services/offlineLogService')
  await forwardOfflineLogs()
  expect((await page.syncAll()).remaining).toBe(0)
  const calls = await backend.sql<{ content: string; metadata: object }>(
    "select e.content, e.metadata from admin_alerts a join log_entries e on e.id = a.id where a.type = 'EMERGENCY'",
  )
  expect(calls).toEqual([{ content: expect.stringContaining('were lost'), metadata: expect.anything() }])
  expect(calls[0]?.metadata, 'nobody waits for them').not.toHaveProperty('isUploadPending')
})

it('shows each photo once although the answer to the first is lost', async () => {
  const waitingFiles = [PHOTO, `data:image/jpeg;base64,${btoa('another')}`]
  await act(() => patrol.result.current.handleIncidentSubmit({ ...incident('LOW'), waitingFiles }))
  const { fetch } = globalThis
  let uploads = 0
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    const isUpload = String(request[0]).includes('/object/incidents/')
    const answer = isUpload && ++uploads > 1 ? null : await fetch(...request)
    if (!answer || String(request[1]?.body).includes('incidents/')) throw new TypeError('Failed to fetch')
    return answer
  })
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  expect(await uploadWaitingMedia()).toBe(false)
  vi.stubGlobal('fetch', fetch)
  expect(await uploadWaitingMedia()).toBe(true)
  const [row] = await readRows(readTimeline().map(({ id }) => id))
  expect(row?.metadata?.photos).toHaveLength(2)
})

it('sends the photos that an entry lacks when its turn comes, not those that it lacked when the first one began', async () => {
  const waitingFiles = [PHOTO, `data:image/jpeg;base64,${btoa('another')}`]
  const report = () => patrol.result.current.handleIncidentSubmit({ ...incident('LOW'), waitingFiles })
  await act(report)
  await act(report)
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  const { readWaitingMedia, waitingMediaStore } = await import('../../services/media/waitingMediaStore')
  const release = holdAnswers('/rpc/add_entry_files')
  const uploading = uploadWaitingMedia()
  const [, media] = await readWaitingMedia()
  if (!media) throw new Error('The second report has no photos')
  await backend.sql(`update log_entries set metadata = metadata || '{"photos": ["sent.jpg"]}' where id = $1`, [
    media.id,
  ])
  waitingMediaStore.put('queue', { ...media, files: media.files.slice(1) })
  release()
  expect(await uploading).toBe(true)
  const [row] = await readRows([media.id])
  expect(row?.metadata?.photos).toHaveLength(2)
})

it('keeps a photo whose session ends between its upload and its entry', async () => {
  await act(() => patrol.result.current.handleIncidentSubmit({ ...incident('LOW'), waitingFiles: [PHOTO] }))
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    const answer = await fetch(...request)
    if (String(request[0]).includes('/object/incidents/')) await backend.sql('delete from auth.sessions')
    return answer
  })
  const { uploadWaitingMedia } = await import('../../services/patrolMediaService')
  expect(await uploadWaitingMedia()).toBe(false)
  vi.stubGlobal('fetch', fetch)
  await signIn('officer')
  expect(await uploadWaitingMedia()).toBe(true)
  const [row] = await readRows(readTimeline().map(({ id }) => id))
  expect(row?.metadata).toMatchObject({ photos: [expect.any(String)] })
})
