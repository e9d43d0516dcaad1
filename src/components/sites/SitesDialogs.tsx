import type { ListedSite } from '../../types/site'
import type { User } from '../../types/user'
import { AddToSchedulesModal } from './AddToSchedulesModal'
import { ClientFormModal } from './ClientFormModal'
import { CheckpointViewModal } from './checkpoints/CheckpointViewModal'
import { DeleteClientModal, DeleteSiteModal } from './DeleteDialogs'
import { SiteFormModal } from './form/SiteFormModal'
import type { useSitesView } from './useSitesView'

interface SitesDialogsProps {
  view: ReturnType<typeof useSitesView>
  sites: ListedSite[]
  user: User
}

/** The one dialog that is open. */
export function SitesDialogs({ view, sites, user }: SitesDialogsProps) {
  const { dialog, closeDialog, clients } = view
  const openedSite = view.openedSite.data ?? undefined
  switch (dialog?.kind) {
    case 'site-form':
      return (
        <SiteFormModal
          site={openedSite?.id === dialog.site?.id ? openedSite : dialog.site}
          firstTab={dialog.tab}
          user={user}
          clients={clients.load.data}
          onSaveClient={view.saveClient}
          onSaved={view.takeSavedSite}
          onClose={closeDialog}
        />
      )
    case 'client-form':
      return (
        <ClientFormModal
          client={dialog.client}
          onSave={async (client) => {
            const { id } = await view.saveClient(client, dialog.client)
            if (!dialog.client) view.navigation.selectClient(id)
          }}
          onClose={closeDialog}
        />
      )
    case 'delete-site':
      return <DeleteSiteModal site={dialog.site} onConfirm={() => view.removeSite(dialog.site)} onClose={closeDialog} />
    case 'delete-client':
      return (
        <DeleteClientModal
          client={dialog.client}
          linkedSiteCount={sites.filter(({ clientName }) => clientName === dialog.client.name).length}
          onConfirm={() => view.removeClient(dialog.client)}
          onClose={closeDialog}
        />
      )
    case 'checkpoint':
      return <CheckpointViewModal checkpoint={dialog.checkpoint} image={dialog.image} onClose={closeDialog} />
    case 'schedules':
      return (
        <AddToSchedulesModal
          key={dialog.site.id}
          {...dialog}
          onConfirm={(chosen) => view.addToSchedules(dialog.site, chosen)}
          onClose={closeDialog}
        />
      )
    default:
      return null
  }
}
