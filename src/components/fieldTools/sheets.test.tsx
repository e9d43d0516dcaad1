import { readFileSync } from 'node:fs'
import { act, cleanup, configure, fireEvent, render, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AuthContext } from '../../providers/AuthProvider'
import { ThemeProvider } from '../../providers/ThemeProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { findPerson } from '../../testing/rows'
import type { AuthContextValue } from '../../types/auth'
import { wait } from '../../utils/wait'
import { CameraModal } from './CameraModal'
import { CheckInModal } from './CheckInModal'
import { IncidentModal } from './IncidentModal'
import { TextNoteModal } from './TextNoteModal'

configure({ asyncUtilTimeout: 15_000 })

await signIn('officer')
const officer = await findPerson('officer')
const onSubmit = vi.fn<(...content: unknown[]) => Promise<void>>()
const onClose = vi.fn()

/** That of the test's document does not know the files of its network. */
class NodeFileReader {
  result = ''
  onload = () => {}
  async readAsDataURL(file: File) {
    this.result = `data:${file.type};base64,${Buffer.from(await file.arrayBuffer()).toString('base64')}`
    this.onload()
  }
}

beforeEach(() => {
  vi.stubGlobal('FileReader', NodeFileReader)
  onClose.mockReset()
  onSubmit.mockReset().mockResolvedValue()
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const open = (sheet: ReactNode) =>
  render(
    <ThemeProvider>
      <ToastProvider>
        <AuthContext value={{ currentUser: officer } as unknown as AuthContextValue}>{sheet}</AuthContext>
      </ToastProvider>
    </ThemeProvider>,
  )
const type = (placeholder: string, value: string) =>
  fireEvent.change(screen.getByPlaceholderText(placeholder), { target: { value } })
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const choose = (label: string, files: File[]) => fireEvent.change(screen.getByLabelText(label), { target: { files } })
const photo = (name: string) => new File([name], name, { type: 'image/jpeg' })
const FIX = { lat: 34, lng: -118, accuracy: 10, timestamp: 1, accuracyWarning: false, offSiteWarning: false }

it('keeps a note that was not taken, and closes with the one that was', async () => {
  onSubmit.mockRejectedValueOnce(new Error('No room'))
  open(<TextNoteModal isOpen onClose={onClose} onSubmit={onSubmit} />)
  const field = screen.getByPlaceholderText('What did you observe?')
  const enter = (keys = {}) => fireEvent.keyDown(field, { key: 'Enter', ...keys })
  type('What did you observe?', ' \n ')
  enter()
  type('What did you observe?', ' Gate open ')
  enter({ shiftKey: true })
  expect(onSubmit).not.toHaveBeenCalled()
  enter()
  enter()
  await waitFor(() => expect(field).toHaveProperty('disabled', false))
  expect(onSubmit.mock.calls).toEqual([['Gate open']])
  expect(field).toHaveProperty('value', ' Gate open ')
  fireEvent.pointerDown(document.body)
  fireEvent.click(document.body)
  await wait(10)
  press('Close note')
  press('Keep Editing')
  expect(onClose).not.toHaveBeenCalled()
  enter()
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
})

it('brings typed words back when the phone has ended the page, but not in another shift or once the sheet was closed', () => {
  const note = () => screen.getByPlaceholderText('What did you observe?')
  const openNote = () => open(<TextNoteModal isOpen onClose={onClose} onSubmit={onSubmit} />)
  openNote()
  type('What did you observe?', 'Gate open')
  const disk = { ...localStorage }
  // A page that is ended closes nothing.
  const endPage = () => {
    cleanup()
    for (const [key, value] of Object.entries(disk)) localStorage.setItem(key, value)
  }
  endPage()
  localStorage.setItem('tq_shift_id', 'next')
  openNote()
  expect(note()).toHaveProperty('value', '')
  endPage()
  localStorage.removeItem('tq_shift_id')
  openNote()
  expect(note()).toHaveProperty('value', 'Gate open')
  cleanup()
  openNote()
  expect(note()).toHaveProperty('value', '')
})

it('goes on with a report that was begun in a release whose sheet had fewer fields', () => {
  const kept = { savedAt: Date.now(), entry: { actionTaken: 'Called the police' } }
  localStorage.setItem(`tq_typed_incident:${officer.id}`, JSON.stringify(kept))
  open(<IncidentModal isOpen onClose={onClose} onSubmit={onSubmit} userId={officer.id} />)
  screen.getByDisplayValue('Called the police')
})

it('hands a check-in over with its fix, and keeps its notes when it was not taken', async () => {
  onSubmit.mockRejectedValueOnce(new Error('No room'))
  open(<CheckInModal isOpen onClose={onClose} onSubmit={onSubmit} siteName="Harbor" location={FIX} />)
  const notes = 'Add any observations or details about this location...'
  type(notes, 'All quiet')
  press('Complete Check-In')
  await waitFor(() => expect(screen.getByPlaceholderText(notes)).toHaveProperty('disabled', false))
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith('All quiet', FIX)
  expect(screen.getByPlaceholderText(notes)).toHaveProperty('value', 'All quiet')
})

it('takes a report on a phone whose browser would translate the page, and with it break what changes there', async () => {
  const page = new DOMParser().parseFromString(readFileSync('index.html', 'utf8'), 'text/html')
  open(<IncidentModal isOpen onClose={onClose} onSubmit={onSubmit} userId={officer.id} />)
  type('Describe the incident details...', 'Broken window')
  const submit = screen.getByRole('button', { name: 'SUBMIT REPORT' })
  if (page.documentElement.getAttribute('translate') !== 'no') translate(document.body)
  fireEvent.click(submit)
  await waitFor(() => expect(submit.textContent).toBe('SUBMITTING...'))
  await waitFor(() => expect(onSubmit).toHaveBeenCalledOnce())
})

/** As browsers do it: each text gives way to an element with another one. */
function translate(root: Node) {
  for (const node of [...root.childNodes]) {
    if (node.nodeType !== Node.TEXT_NODE) translate(node)
    else if (node.textContent?.trim()) {
      const font = document.createElement('font')
      font.textContent = `es: ${node.textContent}`
      node.parentNode?.replaceChild(font, node)
    }
  }
}

it('attaches evidence with and without a network, each file by itself, and keeps the report until it is taken', async () => {
  onSubmit.mockRejectedValueOnce(new Error('No room'))
  open(<IncidentModal isOpen onClose={onClose} onSubmit={onSubmit} userId={officer.id} />)
  choose('Evidence files', [photo('a (1).jpg'), new File(['x'], 'b.gif', { type: 'image/gif' }), photo('c.jpg')])
  await screen.findByText('Failed to upload b.gif')
  await screen.findByText('2/5')
  const countStored = async (name: string) =>
    (await backend.sql("select from storage.objects where bucket_id = 'incidents' and name like $1", [`%${name}`]))
      .length
  await waitFor(async () => expect(await countStored('a__1_.jpg')).toBe(1))
  // Until the end: a line that came back earlier would take some of them up.
  interceptRequests(({ url }) => (/[d-g]\.(jpg|mp4)$/.test(url.pathname) ? 'cut' : undefined))
  const video = new File(['video'], 'd.mp4', { type: 'video/mp4' })
  choose('Evidence files', [photo('e.jpg'), video, photo('f.jpg'), photo('g.jpg')])
  await screen.findByText('Maximum 5 evidence files allowed. 1 left out.')
  await screen.findByText('5/5')
  const remove = (place: number) =>
    fireEvent.click(screen.getAllByRole('button', { name: 'Remove photo' })[place] as HTMLElement)
  remove(1)
  press('Undo')
  expect(screen.getByText('5/5')).toBeTruthy()
  // Now before the one that was brought back.
  remove(2)
  expect(screen.getByText('4/5')).toBeTruthy()

  type('Describe the incident details...', 'Broken window')
  press('SUBMIT REPORT')
  press('SUBMITTING...')
  await screen.findByRole('button', { name: 'SUBMIT REPORT' })
  expect(screen.getByPlaceholderText('Describe the incident details...')).toHaveProperty('value', 'Broken window')
  press('Close incident report')
  press('Keep Editing')
  expect(onClose).not.toHaveBeenCalled()
  press('SUBMIT REPORT')
  await screen.findByText('Incident Reported')
  expect(onSubmit).toHaveBeenCalledTimes(2)
  const path = expect.stringMatching(`^${officer.id}/.*/incidents/\\d+_a__1_.jpg$`)
  expect(onSubmit).toHaveBeenLastCalledWith(
    {
      ...{ category: 'SECURITY', severity: 'LOW', description: 'Broken window', actionTaken: '' },
      ...{ photos: [path], videos: [] },
      waitingFiles: [expect.stringMatching(/^data:image/), video, expect.stringMatching(/^data:image/)],
    },
    null,
  )
  await waitFor(async () => expect(await countStored('c.jpg')).toBe(0))
})

it('says why a film of a minute is not taken, and what to do', async () => {
  open(<IncidentModal isOpen onClose={onClose} onSubmit={onSubmit} userId={officer.id} />)
  const film = new File(['video'], 'yard.mp4', { type: 'video/mp4' })
  Object.defineProperty(film, 'size', { value: 143_000_000 })
  choose('Evidence files', [film])
  await screen.findByText('Failed to upload yard.mp4')
  expect(screen.getByText(/100 MB.*shorter/)).toBeTruthy()
  expect(screen.getByText('0/5')).toBeTruthy()
})

it('writes down what is dictated beside what is typed meanwhile, also what is still being heard', async () => {
  let recogniser: Record<string, (event: object) => void> = {}
  class Recognition {
    constructor() {
      recogniser = this as never
    }
    start() {}
    abort() {}
  }
  vi.stubGlobal('SpeechRecognition', Recognition)
  open(<IncidentModal isOpen onClose={onClose} onSubmit={onSubmit} userId={officer.id} />)
  const field = 'Describe the incident details...'
  const hear = (...words: [string, boolean][]) =>
    act(() =>
      recogniser.onresult?.({
        results: words.map(([transcript, isFinal]) => Object.assign([{ transcript }], { isFinal })),
      }),
    )
  type(field, 'Two men')
  press('DICTATE')
  hear([' at the', false])
  expect(screen.getByText('at the...')).toBeTruthy()
  hear([' at the  gate', true])
  type(field, 'Two men at the gate, one')
  hear([' at the  gate', true], [' with a ladder', true], [' and', false])
  expect(screen.getByPlaceholderText(field)).toHaveProperty('value', 'Two men at the gate, one with a ladder')
  act(() => recogniser.onerror?.({ error: 'no-speech' }))
  act(() => recogniser.onend?.({}))
  expect(screen.getByText('No speech detected. Tap DICTATE to try again.')).toBeTruthy()
  press('DICTATE')
  hear([' and a saw', false])
  press('SUBMIT REPORT')
  const description = 'Two men at the gate, one with a ladder and a saw'
  await waitFor(() => expect(onSubmit.mock.calls[0]?.[0]).toMatchObject({ description }))
})

it('writes down once what an Android phone hears, which calls each state of a growing sentence final', async () => {
  let recogniser: Record<string, (event: object) => void> = {}
  class Recognition {
    constructor() {
      recogniser = this as never
    }
    start() {}
    abort() {}
  }
  vi.stubGlobal('SpeechRecognition', Recognition)
  vi.spyOn(window.navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (Linux; Android 14) Chrome/130 Mobile')
  open(<IncidentModal isOpen onClose={onClose} onSubmit={onSubmit} userId={officer.id} />)
  const hear = (...words: [string, number][]) =>
    act(() =>
      recogniser.onresult?.({
        results: words.map(([transcript, confidence]) =>
          Object.assign([{ transcript, confidence }], { isFinal: true }),
        ),
      }),
    )
  const written = () => screen.getByPlaceholderText<HTMLTextAreaElement>('Describe the incident details...').value
  press('DICTATE')
  const growing: [string, number][] = [
    ['too', 0],
    ['two men', 0],
    ['two men at the gate', 0],
  ]
  hear(...growing.slice(0, 1))
  hear(...growing.slice(0, 2))
  hear(...growing)
  expect(written()).toBe('')
  expect(screen.getByText('two men at the gate...')).toBeTruthy()
  hear(...growing, ['two men at the gate', 0.9])
  expect(written()).toBe('two men at the gate')
  hear(...growing, ['two men at the gate', 0.9], ['with', 0], ['with a ladder', 0])
  // Some phones are sure of nothing.
  act(() => recogniser.onend?.({}))
  expect(written()).toBe('two men at the gate with a ladder')
  vi.restoreAllMocks()
})

it('hands over a photo alone, several media together, ten at most, and keeps them until they are taken', async () => {
  const onAnalysis = vi.fn(async () => {})
  onSubmit.mockRejectedValueOnce(new Error('No room'))
  open(<CameraModal isOpen onClose={onClose} onAnalysis={onAnalysis} onMultiImageAnalysis={onSubmit} />)
  const video = new File(['video'], 'd.mp4', { type: 'video/mp4' })
  choose('Gallery', [photo('1.jpg'), video, ...Array.from({ length: 9 }, (_, n) => photo(`${n + 2}.jpg`))])
  await screen.findByText('10/10')
  expect(screen.getByText('Maximum 10 files allowed. 1 left out.')).toBeTruthy()
  expect(screen.getByText('9 photos')).toBeTruthy()
  type("Describe what you're documenting...", 'Back door')
  press('ANALYZE 9 IMAGES')
  await waitFor(() => expect(onSubmit).toHaveBeenCalledOnce())
  const [photos, note, , videoUrls, videoFiles] = onSubmit.mock.calls[0] ?? []
  expect([note, videoFiles]).toEqual(['Back door', [video]])
  expect([photos, videoUrls]).toMatchObject([{ length: 9 }, { length: 1 }])

  await screen.findByRole('button', { name: 'ANALYZE 9 IMAGES' })
  press('Clear all')
  press('Undo')
  screen.getByText('10/10')
  press('Clear all')
  choose('Photo', [photo('1.jpg')])
  await screen.findByText('1/10')
  press('Close')
  press('Keep Editing')
  expect(onClose).not.toHaveBeenCalled()
  press('ANALYZE 1 IMAGE')
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  expect(onAnalysis).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^data:image/),
    'Back door',
    expect.anything(),
  )
})

it('loses no photo that was taken in place of a removed one when that is brought back', async () => {
  open(<CameraModal isOpen onClose={onClose} onAnalysis={onSubmit} onMultiImageAnalysis={onSubmit} />)
  choose(
    'Gallery',
    [...Array(10).keys()].map((n) => photo(`${n}.jpg`)),
  )
  await screen.findByText('10 photos')
  fireEvent.click(screen.getByRole('button', { name: /^Remove .* 1$/ }))
  choose('Photo', [photo('new.jpg')])
  await screen.findByText('10 photos')
  press('Undo')
  type("Describe what you're documenting...", 'Back door')
  press('ANALYZE 10 IMAGES')
  await waitFor(() => expect(onSubmit).toHaveBeenCalledOnce())
  expect(onSubmit.mock.lastCall?.[0]).toContain(`data:image/jpeg;base64,${btoa('new.jpg')}`)
})

it('asks before an observation is lost that was written before the first photo', () => {
  open(<CameraModal isOpen onClose={onClose} onAnalysis={onSubmit} onMultiImageAnalysis={onSubmit} />)
  type("Describe what you're documenting...", 'Back door forced, splinters inside')
  press('Close')
  expect(onClose).not.toHaveBeenCalled()
  press('Keep Editing')
  expect(screen.getByDisplayValue('Back door forced, splinters inside')).toBeTruthy()
})

it("closes the choice of a camera by the phone's Back, and leaves what lies beneath it open", async () => {
  window.history.replaceState(null, '')
  const entries: unknown[] = [null]
  const push = window.history.pushState.bind(window.history)
  vi.spyOn(window.history, 'pushState').mockImplementation((state, title) => {
    entries.push(state)
    push(state, title)
  })
  const goBack = () => {
    entries.pop()
    window.history.replaceState(entries.at(-1), '')
    fireEvent.popState(window)
  }
  open(<CameraModal isOpen onClose={onClose} onAnalysis={onSubmit} onMultiImageAnalysis={onSubmit} />)
  fireEvent.click(screen.getAllByRole('button', { name: 'Add' })[0] as HTMLElement)
  await screen.findByText('Choose capture method')
  goBack()
  await waitFor(() => expect(screen.queryByText('Choose capture method')).toBeNull())
  expect(onClose).not.toHaveBeenCalled()
  goBack()
  expect(onClose).toHaveBeenCalledOnce()
  vi.restoreAllMocks()
})
