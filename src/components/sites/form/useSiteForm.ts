import { useEffect, useRef, useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { validateCoordinatesForAddress } from '../../../services/geocodingService'
import type { Checkpoint, GeoPoint, Site } from '../../../types/site'
import type { User } from '../../../types/user'
import { checkSiteLocation, completeDraft, createSiteDraft, getDeviceTimeZone, type SiteDraft } from './siteDraft'
import { useAddressLookup } from './useAddressLookup'
import { useSiteSaving } from './useSiteSaving'

/** A stored position that does not fit its address is looked up again, once the form has opened. */
const REPAIR_DELAY_MS = 1300

export interface SiteFormInputs {
  /** None for a new site. */
  site?: Site
  user: User
  /** Gets the site as it is stored after every save. */
  onSaved: (site: Site) => void
  onClose: () => void
}

interface SiteFormOptions extends SiteFormInputs {
  /** Brings the fields into sight that keep the site from being saved. */
  onIncomplete: () => void
}

export type SiteForm = ReturnType<typeof useSiteForm>

/** The record that the site form edits. A stored site saves itself while it is edited, a new one with "Create Site". */
export function useSiteForm({ site: stored, user, onSaved, onClose, onIncomplete }: SiteFormOptions) {
  const toast = useToast()
  const [draft, setDraft] = useState<SiteDraft>(() =>
    stored ? { ...stored, timezone: stored.timezone || getDeviceTimeZone() } : createSiteDraft(user.organizationId),
  )
  // A save may begin right after the change that it is to store, before the next drawing.
  const newest = useRef(draft)
  const saving = useSiteSaving(stored, onSaved)
  const lookup = useAddressLookup((address, location) => {
    if (newest.current.address.trim() === address.trim()) change({ location })
  })

  function change(changes: Partial<SiteDraft>) {
    newest.current = { ...newest.current, ...changes }
    setDraft(newest.current)
  }

  function autoSave() {
    if (!stored) return
    // It tells its failure by `saveState`.
    saving.save((lastSaved = stored) => completeDraft(newest.current, lastSaved)).catch(() => {})
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only the stored pair is judged, once.
  useEffect(() => {
    if (stored && checkSiteLocation(stored.location, stored.address).invalid) {
      lookup.schedule(stored.address, REPAIR_DELAY_MS)
    }
  }, [])

  const save = useAction(
    async () => {
      const refuse = (title: string, message: string) => {
        toast.error(title, message)
        onIncomplete()
      }
      const missing = findMissingField(newest.current)
      if (missing) return refuse('Missing Required Fields', missing)
      const address = newest.current.address.trim()
      const location = isPlaced(newest.current.location) ? newest.current.location : await lookup.lookUp(address)
      if (!isPlaced(location)) {
        return refuse(
          'Location Required',
          'The address could not be verified. Try entering a more specific address, or use the "Use Current Location" button if you are at the site.',
        )
      }
      const { valid, reason } = validateCoordinatesForAddress(location.lat, location.lng, address)
      if (!valid) {
        return refuse(
          'Location Mismatch',
          `${reason}. Please use the "Use Current Location" button to capture accurate coordinates.`,
        )
      }
      await saving.save(() => ({ ...newest.current, address, location }), user.id)
      onClose()
    },
    { title: 'Save Failed', message: 'Failed to save site. Please try again.' },
  )

  return {
    draft,
    isEditing: stored !== undefined,
    isGeocoding: lookup.isGeocoding,
    isAddressUnknown: lookup.isUnknown,
    saveState: saving.saveState,
    change,
    autoSave,
    save,

    /** For choices that are made with one press. */
    choose(changes: Partial<SiteDraft>) {
      change(changes)
      autoSave()
    },

    typeAddress(address: string) {
      const isSame = address.trim() === newest.current.address.trim()
      change({ address, location: isSame ? newest.current.location : undefined })
      lookup.schedule(address)
    },

    /** An address is only saved together with its position. */
    async leaveAddress() {
      if (stored && !newest.current.location) await lookup.lookUp(newest.current.address)
      autoSave()
    },

    changeCheckpoints(changeList: (checkpoints: Checkpoint[]) => Checkpoint[]) {
      const checkpoints = changeList(newest.current.checkpoints)
      const isDeletion = checkpoints.length < newest.current.checkpoints.length
      change({ checkpoints })
      // Its label may be printed before the form is closed. A deletion can still be cancelled.
      if (!isDeletion) autoSave()
    },
  }
}

function findMissingField(draft: SiteDraft): string | null {
  if (!draft.name || !draft.clientName) return 'Site name and client are required.'
  if (!draft.address) return 'Site address is required.'
  return draft.contactName && draft.contactPhone ? null : 'Site contact name and phone are required.'
}

/** Geocoders and old records put a zero where they know nothing. */
function isPlaced(location: GeoPoint | undefined): location is GeoPoint {
  return Boolean(location?.lat && location.lng)
}
