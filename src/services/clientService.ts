import { createLogger } from '../config/logger'
import type { AuditChanges } from '../types/audit'
import type { Client } from '../types/client'
import { splitAddresses } from '../utils/clientContacts'
import { ValidationError } from '../utils/errors'
import { pickChanges } from '../utils/pickChanges'
import { isUuid } from '../utils/uuid'
import { validateRequiredEmail } from '../utils/validation'
import { computeChanges, logAttributedEvent } from './auditService'
import {
  expectDeletion,
  isDuplicate,
  logFailure,
  readAnswer,
  readChangedRow,
  retryChange,
} from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import { CACHE_CONFIG, CACHE_KEYS, cacheService } from './cacheService'

const logger = createLogger('ClientService')

const MOCK_EMAILS_STORAGE_KEY = 'tq_mock_site_client_emails'
const MAX_NAMESAKES = 5
const CONTACT_FIELDS = ['name', 'contactName', 'contactEmail', 'contactPhone', 'address'] as const

/** A client made on the device has no id yet, or a provisional one. */
type ClientToSave = Partial<Client> & Pick<Client, 'name'>

interface ClientRow {
  id: string
  organization_id: string
  name: string
  industry: string | null
  contact_name: string | null
  contact_email: string | null
  contact_phone: string | null
  address: string | null
}

type EmailRow = Pick<ClientRow, 'contact_email'>

export async function fetchClients(organizationId?: string): Promise<Client[]> {
  const client = requireBackendClient()
  if (!organizationId) {
    logger.error('organizationId is required')
    return []
  }
  const readClients = async () => {
    const query = client.from('clients').select('*').eq('organization_id', organizationId).order('name')
    return (await logFailure(logger, 'Error fetching clients:', readAnswer<ClientRow[]>(query))).map(toClient)
  }
  return cacheService.getOrFetch(CACHE_KEYS.clients(organizationId), readClients, CACHE_CONFIG.CLIENTS_TTL)
}

/** Drops the cached lists of the organisation and of all organisations. */
export function invalidateClientsCache(organizationId?: string): void {
  cacheService.invalidate(CACHE_KEYS.clients(organizationId))
  cacheService.invalidate(CACHE_KEYS.clients())
}

/**
 * Without an organisation, a new client goes to that of the actor. Of a stored one, only what differs from `original` is
 * written, the record that the changes began with. Sites follow a new name by themselves.
 */
export async function saveClient(
  client: ClientToSave,
  actorId?: string,
  organizationId?: string,
  original?: Client,
): Promise<Client> {
  const clients = requireBackendClient().from('clients')
  const values = toClientRow(client)
  if (client.contactEmail !== original?.contactEmail) {
    for (const address of splitAddresses(client.contactEmail)) validateRequiredEmail(address, 'Client email')
  }
  const before = isUuid(client.id)
    ? await readAnswer<ClientRow | null>(clients.select('*').eq('id', client.id).maybeSingle())
    : null
  // With an id of its own, an insert that is repeated does not make a second client. One that was deleted while it was
  // edited does not come back.
  const newRow = !before &&
    !original && {
      id: crypto.randomUUID(),
      organization_id: organizationId || (await findOrganization(actorId)),
      ...values,
    }
  const changes = {
    ...pickChanges(values, original ? [toClientRow(original)] : []),
    updated_at: new Date().toISOString(),
  }
  const row = await retryChange(() => {
    const change = newRow ? clients.upsert(newRow) : clients.update(changes).eq('id', client.id)
    return readChangedRow<ClientRow>(change.select('*').maybeSingle())
  }).catch((error) => {
    if (!isDuplicate(error)) throw error
    throw new ValidationError(`There is a client named "${values.name}" already.`, 'Client name')
  })
  const saved = toClient(row)

  invalidateClientsCache(row.organization_id)
  logAttributedEvent({
    action: before ? 'client_updated' : 'client_created',
    resourceType: 'client',
    resourceId: row.id,
    resourceName: row.name,
    organizationId: row.organization_id,
    actorId,
    changes: before
      ? computeChanges(toClient(before), saved, [...CONTACT_FIELDS, 'industry'])
      : describeNewClient(saved),
  })
  return saved
}

/** Sites that name the client keep the name. */
export async function deleteClient(clientId: string, actorId?: string): Promise<void> {
  const clients = requireBackendClient().from('clients')
  const client = await readAnswer<Pick<ClientRow, 'name' | 'organization_id'> | null>(
    clients.select('name, organization_id').eq('id', clientId).maybeSingle(),
  ).catch(() => null)
  // Also after a failure: the answer may have been lost.
  await expectDeletion(clients, clientId).finally(() => invalidateClientsCache(client?.organization_id))
  logAttributedEvent({
    action: 'client_deleted',
    resourceType: 'client',
    resourceId: clientId,
    resourceName: client?.name,
    organizationId: client?.organization_id,
    actorId,
  })
}

/**
 * The addresses of the client behind a site or, for what was reported of a shift there, of the one it was worked for. Both
 * keep the client's id: the name may have changed since.
 */
export async function fetchClientEmailsForSite(
  siteId?: string,
  clientName?: string,
  shiftId?: string,
): Promise<string[]> {
  if (!backendClient) return readMockEmails(siteId, clientName)
  const origin = isUuid(shiftId)
    ? await readClientOf('shifts', shiftId)
    : isUuid(siteId)
      ? await readClientOf('sites', siteId)
      : null
  const clients = () => requireBackendClient().from('clients').select('contact_email')

  if (origin?.client_id) {
    const linked = readAnswer<EmailRow[]>(clients().eq('id', origin.client_id))
    const found = await logFailure(logger, 'Error fetching client by id for emails:', linked)
    if (found.length > 0) return listEmails(found)
  }
  const name = clientName?.trim() || origin?.client_name
  if (!name) return []
  const namesakes = readAnswer<EmailRow[]>(clients().eq('name', name).limit(MAX_NAMESAKES))
  return listEmails(await logFailure(logger, 'Error fetching client by name for emails:', namesakes))
}

function readClientOf(
  table: 'sites' | 'shifts',
  id: string,
): Promise<{ client_id: string | null; client_name: string | null } | null> {
  const record = requireBackendClient().from(table).select('client_id, client_name').eq('id', id).maybeSingle()
  return logFailure(logger, 'Error fetching the client for emails:', readAnswer(record))
}

async function findOrganization(userId: string | undefined): Promise<string> {
  const profile = userId
    ? await readAnswer<{ organization_id: string | null } | null>(
        requireBackendClient().from('profiles').select('organization_id').eq('id', userId).maybeSingle(),
      )
    : null
  if (!profile?.organization_id) throw new Error('Organization is required to create a client')
  return profile.organization_id
}

function toClientRow(client: ClientToSave) {
  return {
    // Lists show several blanks as one: two such clients would look the same.
    name: client.name.trim().replace(/\s+/g, ' '),
    industry: client.industry || null,
    contact_name: client.contactName || null,
    contact_email: client.contactEmail || null,
    contact_phone: client.contactPhone || null,
    address: client.address || null,
  }
}

function toClient(row: ClientRow): Client {
  return {
    id: row.id,
    name: row.name,
    industry: row.industry ?? '',
    contactName: row.contact_name ?? '',
    contactEmail: row.contact_email ?? '',
    contactPhone: row.contact_phone ?? '',
    address: row.address ?? '',
  }
}

function describeNewClient(client: Client): AuditChanges {
  return Object.fromEntries(CONTACT_FIELDS.map((field) => [field, { old: null, new: client[field] || null }]))
}

function readMockEmails(siteId = '', clientName = ''): string[] {
  try {
    const store = JSON.parse(localStorage.getItem(MOCK_EMAILS_STORAGE_KEY) ?? '{}') as Record<string, string[]>
    const addresses = [...(store[siteId] ?? []), ...(store[clientName] ?? [])]
    return listEmails(addresses.map((address) => ({ contact_email: address })))
  } catch (error) {
    logger.error('Failed to parse mock client emails from storage', error)
    return []
  }
}

/** Distinct addresses in lower case. */
function listEmails(rows: EmailRow[]): string[] {
  return [...new Set(rows.flatMap((row) => splitAddresses(row.contact_email)))].sort()
}
