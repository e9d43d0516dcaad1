import { MOCK_CLIENTS } from '../../config/sampleClients'
import { useFailureToast } from '../../controllers/useFailureToast'
import { useLoad } from '../../controllers/useLoad'
import { isBackendConfigured } from '../../services/backendClient'
import { deleteClient, fetchClients, saveClient } from '../../services/clientService'
import type { Client } from '../../types/client'
import type { User } from '../../types/user'
import { putById } from '../../utils/putById'

export type Clients = ReturnType<typeof useClients>

/** The organisation's clients, and what is done with them. */
export function useClients(user: User) {
  const { organizationId } = user
  const load = useLoad(
    async () => (isBackendConfigured() ? fetchClients(organizationId) : MOCK_CLIENTS),
    [organizationId],
  )
  useFailureToast(load, { title: 'Load Failed', message: 'Unable to load clients. Please try again.' })

  return {
    load,
    list: load.data ?? [],
    /** `original` is the record that the changes began with; none for a new client. */
    async save(client: Client, original?: Client): Promise<Client> {
      const saved = isBackendConfigured() ? await saveClient(client, user.id, organizationId, original) : client
      load.updateData((clients) => putById(clients, saved))
      return saved
    },
    async remove({ id }: Client) {
      if (isBackendConfigured()) await deleteClient(id, user.id)
      load.updateData((clients) => clients.filter((client) => client.id !== id))
    },
  }
}
