import type { ListedSite } from '../types/site'
import type { User } from '../types/user'
import { toSearchText } from './searchText'

const LOCAL_NUMBER_LENGTH = 7

/** Records with the text in at least one field; `fields` are paths such as "guardCard.number". */
export function searchByFields<T>(records: T[], searchText: string | null | undefined, fields: string[]): T[] {
  const wanted = toSearchText(searchText ?? '')
  if (!wanted) return records
  const phone = /^[\d\s().+-]+$/.test(wanted) ? readDialled(wanted) : ''
  return records.filter((record) =>
    fields.some((field) => {
      const value = readPath(record, field)
      if (value === undefined || value === null) return false
      const text = toSearchText(String(value))
      return text.includes(wanted) || (phone.length >= LOCAL_NUMBER_LENGTH && readDialled(text).includes(phone))
    }),
  )
}

/** A phone number without the signs between its digits, which everybody sets differently, and without its country code. */
function readDialled(text: string): string {
  return text.replace(/[\s().+-]/g, '').replace(/^1(?=\d{10}$)/, '')
}

export function searchSites(sites: ListedSite[], searchText: string): ListedSite[] {
  return searchByFields(sites, searchText, ['name', 'clientName', 'address', 'id'])
}

export function searchPersonnel(users: User[], searchText: string): User[] {
  return searchByFields(users, searchText, ['name', 'email', 'phone', 'guardCard.number', 'id'])
}

export function searchShiftReports<Report extends { id: string }>(reports: Report[], searchText: string): Report[] {
  return searchByFields(reports, searchText, ['guardName', 'siteName', 'id', 'summary'])
}

function readPath(record: unknown, path: string): unknown {
  return path.split('.').reduce((value, step) => (value as Record<string, unknown> | null | undefined)?.[step], record)
}
