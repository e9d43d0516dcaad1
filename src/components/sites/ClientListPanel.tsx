import { Briefcase, Plus } from 'lucide-react'
import type { Client } from '../../types/client'
import { countOf } from '../../utils/countOf'
import { searchByFields } from '../../utils/searchUtils'
import { Badge } from '../ui/Badge'
import { IconButton } from '../ui/Button'
import { EmptyState } from '../ui/EmptyState'
import { List, ListRow } from '../ui/ListRow'
import { PendingState } from '../ui/PendingState'
import { SearchInput } from '../ui/SearchInput'
import { ListPanel, type ViewSwitch } from './ListPanel'
import type { Clients } from './useClients'

const SEARCHED_FIELDS = ['name', 'contactName', 'contactEmail', 'contactPhone', 'address']

interface ClientListPanelProps extends ViewSwitch {
  clients: Clients
  search: string
  onSearch: (text: string) => void
  siteCount: number
  siteCounts: Map<string, number>
  selectedClientId?: string
  onSelectClient: (clientId: string) => void
  onAddClient: () => void
}

export function ClientListPanel({ clients, search, onSearch, siteCounts, ...props }: ClientListPanelProps) {
  const found = searchByFields(clients.list, search, SEARCHED_FIELDS)
  return (
    <ListPanel
      {...props}
      title="Clients"
      count={clients.load.data ? countOf(found.length, 'client') : ''}
      clientCount={clients.load.data?.length}
      toolbar={
        <div className="flex gap-2">
          <SearchInput value={search} onChange={onSearch} placeholder="Search clients..." className="flex-1" />
          <IconButton
            variant={clients.load.data?.length === 0 ? 'outline' : 'primary'}
            icon={Plus}
            label="Add New Client"
            onClick={props.onAddClient}
          />
        </div>
      }
    >
      <PendingState load={clients.load} message="Unable to load clients. Please try again." />
      {clients.load.status === 'loaded' && found.length === 0 && (
        <NoClients search={search} onAddClient={props.onAddClient} />
      )}
      <List>
        {found.map((client) => (
          <ClientRow
            key={client.id}
            client={client}
            siteCount={siteCounts.get(client.name) ?? 0}
            isSelected={client.id === props.selectedClientId}
            onSelect={() => props.onSelectClient(client.id)}
          />
        ))}
      </List>
    </ListPanel>
  )
}

interface ClientRowProps {
  client: Client
  siteCount: number
  isSelected: boolean
  onSelect: () => void
}

function ClientRow({ client, siteCount, isSelected, onSelect }: ClientRowProps) {
  return (
    <ListRow
      title={client.name}
      description={[client.contactEmail, client.contactPhone].filter(Boolean).map((contact) => (
        <span key={contact} className="block truncate">
          {contact}
        </span>
      ))}
      isSelected={isSelected}
      onClick={onSelect}
      trailing={<Badge size="sm">{countOf(siteCount, 'site')}</Badge>}
    />
  )
}

function NoClients({ search, onAddClient }: { search: string; onAddClient: () => void }) {
  return search ? (
    <EmptyState icon={Briefcase} title="No clients found" description={`No clients match "${search}".`} />
  ) : (
    <EmptyState
      icon={Briefcase}
      title="No clients found"
      description="Create your first client to manage contacts outside the site form."
      actionLabel="Add New Client"
      onAction={onAddClient}
    />
  )
}
