import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type KeyboardEvent, useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { initialsOf } from './Avatar'
import { DateField } from './DateField'
import { Dialog } from './Dialog'
import { PhoneInput } from './PhoneInput'
import { pageWindow } from './pageWindow'
import { Select } from './Select'
import { readOptions } from './selectOptions'
import { TabGroup } from './TabGroup'
import { useSelectionList } from './useSelectionList'

afterEach(cleanup)

function PhoneForm() {
  const [phone, setPhone] = useState('')
  return <PhoneInput aria-label="Phone" value={phone} onType={setPhone} />
}

it.each([
  ['  dana   maria whitfield ', 'DW'],
  ['okafor', 'OK'],
  ['x', 'X'],
  ['   ', '?'],
  [undefined, '?'],
])('takes the initials of %o', (name, initials) => {
  expect(initialsOf(name)).toBe(initials)
})

it.each([
  [3, 5, '1 2 3 4 5'],
  [3, 6, '1 2 3 4 ... 6'],
  [4, 6, '1 ... 3 4 5 6'],
  [5, 10, '1 ... 4 5 6 ... 10'],
])('names the pages around page %i of %i', (current, total, expected) => {
  const shown = pageWindow(current, total).map((page) => (typeof page === 'string' ? '...' : page))
  expect(shown.join(' ')).toBe(expected)
})

it('takes a year of two digits for one of this century, once the field is left', () => {
  const onChange = vi.fn()
  render(<DateField aria-label="Expiration" value="0027-01-15" onChange={onChange} />)
  fireEvent.blur(screen.getByLabelText('Expiration'))
  expect(onChange).toHaveBeenCalledWith('2027-01-15')
})

it.each([
  ['510 555 0100 ext. 123', '(510) 555-0100'],
  ['510 5555 0100', '(510) 555-50100'],
  ['5105550100{ArrowLeft>3/}7', '(510) 555-07100'],
  ['5105550100{ArrowLeft>3/}7{Delete}', '(510) 555-0700'],
  ['+15105550100', '(510) 555-0100'],
  ['+44 20 7946 0958', '+44 20 7946 0958'],
])('writes the phone number typed as %j', async (keys, expected) => {
  render(<PhoneForm />)
  await userEvent.type(screen.getByLabelText('Phone'), keys)
  expect(screen.getByLabelText('Phone')).toHaveProperty('value', expected)
})

it('reads options from elements', () => {
  const options = readOptions([
    <option key="a" value="a">
      Every {30} minutes
    </option>,
    <option key="b" value="b" disabled />,
    'no option',
  ])
  expect(options).toEqual([
    { value: 'a', label: 'Every 30 minutes', disabled: undefined },
    { value: 'b', label: '', disabled: true },
  ])
})

it.each([
  ['pill', false],
  ['pill', true],
  ['underline', false],
  ['underline', true],
] as const)('places %s tabs as the caller says, scrolling: %s', (variant, scrollable) => {
  const { container } = render(
    <TabGroup options={[]} value="" onChange={() => {}} variant={variant} scrollable={scrollable} className="mt-4" />,
  )
  expect(container.querySelectorAll('.mt-4')).toHaveLength(1)
})

it('keeps the fill of a selection that is marked as wrong', () => {
  render(<Select value="" onChange={() => {}} variant="filled" error />)
  expect(screen.getByRole('combobox').classList).toContain('bg-muted')
})

it('takes Enter for the main button in the dialog that holds the line, and only there', () => {
  const save = vi.fn()
  const saveAbove = vi.fn()
  render(
    <Dialog title="Site" onClose={() => {}} onEnter={save}>
      <input aria-label="Name" />
      <textarea aria-label="Orders" />
      <Dialog title="Client" onClose={() => {}} onEnter={saveAbove}>
        <input aria-label="Client name" />
      </Dialog>
    </Dialog>,
  )
  for (const label of ['Name', 'Orders', 'Client name']) {
    fireEvent.keyDown(screen.getByLabelText(label), { key: 'Enter' })
  }
  expect(save).toHaveBeenCalledOnce()
  expect(saveAbove).toHaveBeenCalledOnce()
})

it('narrows a long selection list to what is typed', () => {
  const options = Array.from({ length: 300 }, (_, n) => ({ value: `${n}`, label: `Harbor Site ${n}` }))
  const onSelect = vi.fn()
  const { result } = renderHook(() => useSelectionList({ options, selected: options[7], onSelect }))
  const press = (key: string) =>
    act(() => result.current.handleKey({ key, preventDefault: () => {} } as KeyboardEvent<HTMLElement>))
  for (const key of ['ArrowDown', 's', 'i', 't', 'e', ' ', '2', '9', '8', 'x', 'Backspace', 'Enter']) press(key)
  expect(onSelect).toHaveBeenCalledWith('298')
})
