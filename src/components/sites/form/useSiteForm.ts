import { useEffect, useRef, useState } from 'react'
import { DAY_MS } from '../../../config/constants'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { validateCoordinatesForAddress } from '../../../services/geocodingService'
import { giveShiftsToClient } from '../../../services/sites/siteEditing'
import type { Checkpoint, GeoPoint, Site } from '../../../types/site'
import type { User } from '../../../types/user'
import { toLocalDateKey } from '../../../utils/reports/reportDateTime'
import {
  checkSiteLocation,
  completeDraft,
  createSiteDraft,
  getDeviceTimeZone,
  proposeTimeZone,
  type SiteDraft,
} from './siteDraft'
import { isSameSite, type TextConflict } from './siteMerge'
import { useAddressLookup } from './useAddressLookup'
import { useSiteRecord } from './useSiteRecord'

/** A stored position that does not fit its address is looked up again, once the form has opened. */
const REPAIR_DELAY_MS = 1300
const MOST_DAYS_LATE = 62

export interface SiteFormInputs {
  /** As it is stored at the moment; none for a new site. */
  site?: Site
  user: User
  /** Gets the site as it is stored after every save, and as it was before; nothing for a new one. */
  onSaved: (site: Site, before: Site | undefined) => void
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
  const record = useSiteRecord(
    () =>
      stored ? { ...stored, timezone: stored.timezone || getDeviceTimeZone() } : createSiteDraft(user.organizationId),
    stored,
    user.id,
    onSaved,
  )
  const { draft, known, conflicts, newsCount, newest, change } = record
  /** The first day of a new client, where that lies in the past. */
  const [clientSince, setClientSince] = useState('')
  const hasChosenZone = useRef(stored !== undefined)
  /** Where an existing site was when its address changed: what is stored may lag behind. */
  const lastPlace = useRef(stored?.location)
  const lookup = useAddressLookup(
    (address, location) => {
      const { draft, known } = newest.current
      // Other words for a place that the map does not know do not move the site.
      if (draft.address.trim() === address.trim())
        change({ location: location ?? draft.location ?? (known && lastPlace.current) })
    },
    known && !checkSiteLocation(known.location, known.address).invalid ? known : undefined,
  )

  /** For those who may not see what the form says of it, since they go on at once. */
  async function lookUpNow() {
    await lookup.lookUp(newest.current.draft.address)
    const { location } = newest.current.draft
    if (isPlaced(location) && location === lastPlace.current) {
      toast.warning('Address Not Found', 'The site keeps its position on the map.')
    }
  }

  function autoSave() {
    if (!known) return
    // It tells its failure by `saveState`.
    record.save((edited) => completeDraft(edited.draft, edited.known ?? known, edited.conflicts)).catch(() => {})
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only the stored pair is judged, once.
  useEffect(() => {
    // The list may be hours old where live messages do not pass.
    record.readStored().catch(() => {})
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
      await record.readStored()
      // The form stays open with what it has to tell.
      if (newest.current.newsCount !== newsCount) return
      const missing = findMissingField(newest.current.draft)
      if (missing) return refuse('Missing Required Fields', missing)
      // A slip of the year would give away all that was done for the former client.
      if (clientSince && Date.parse(clientSince) < Date.now() - MOST_DAYS_LATE * DAY_MS) {
        return refuse('Check the First Day', 'Shifts of more than two months ago keep their client.')
      }
      if (clientSince > toLocalDateKey(Date.now())) {
        return refuse('Check the First Day', 'That day is still to come. Choose the new client then.')
      }
      const address = newest.current.draft.address.trim()
      if (!isPlaced(newest.current.draft.location)) await lookUpNow()
      const { location } = newest.current.draft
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
      await record.save((edited) => ({ ...edited.draft, address, location }), true)
      if (clientSince) await giveShiftsToClient(newest.current.draft, clientSince, user.id)
      onClose()
    },
    { title: 'Save Failed', message: 'Failed to save site. Please try again.' },
  )

  // Phones end a suggested address with a blank, which is not stored.
  const edited = { ...draft, address: draft.address.trim() }
  const isWaiting = known !== undefined && !isSameSite(edited, completeDraft(edited, known, conflicts))
  return {
    draft,
    conflicts,
    isEditing: known !== undefined,
    /** Whether closing the form loses nothing. */
    isSaved: known !== undefined && isSameSite(edited, known),
    isGeocoding: lookup.isGeocoding,
    isAddressUnknown: lookup.isUnknown,
    /** What only "Save Changes" stores must not read as saved. */
    saveState: isWaiting && /idle|saved/.test(record.saveState) ? ('waiting' as const) : record.saveState,
    hasNewClient: Boolean(known?.clientName && draft.clientName && known.clientName !== draft.clientName),
    clientSince,
    setClientSince,
    change,
    autoSave,
    save,

    /** For choices that are made with one press. */
    choose(changes: Partial<SiteDraft>) {
      if (changes.timezone) hasChosenZone.current = true
      change(changes)
      autoSave()
    },

    takeTheirs({ text, theirs }: TextConflict) {
      change(text === 'address' ? { address: theirs, location: known?.location } : { [text]: theirs })
    },

    typeAddress(address: string) {
      const { location, address: before } = newest.current.draft
      const isSame = address.trim() === before.trim()
      if (location) lastPlace.current = location
      change({ address, location: isSame ? location : undefined })
      if (!hasChosenZone.current) change({ timezone: proposeTimeZone(address) })
      lookup.schedule(address)
    },

    takePosition(location: GeoPoint) {
      lookup.cancel()
      change({ location })
      autoSave()
    },

    /**
     * An address is only saved together with its position. What was looked up in vain is not looked up again: that would
     * take away "Use Current Location" under the finger that leaves the field for it.
     */
    async leaveAddress() {
      if (known && !newest.current.draft.location && !lookup.isUnknown) await lookUpNow()
      autoSave()
    },

    changeCheckpoints(changeList: (checkpoints: Checkpoint[]) => Checkpoint[]) {
      change({ checkpoints: changeList(newest.current.draft.checkpoints) })
      // A label may be printed before the form is closed.
      autoSave()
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
