import { useEffect, useRef, useState } from 'react'
import { useToast } from '../../../providers/ToastProvider'
import { type GeocodeResult, geocodeAddress } from '../../../services/geocodingService'
import type { GeoPoint, Site } from '../../../types/site'
import { calculateDistance } from '../../../utils/distance'

const MIN_ADDRESS_LENGTH = 5
/** Quiet time after the last key press. */
const TYPING_PAUSE_MS = 800
const SAME_PLACE_M = 100

/**
 * Finds the position of a typed address, one lookup at a time: a new one ends the last. No position: it is not known.
 * `placed` is the site where it is stored with a sound position.
 */
export function useAddressLookup(
  onAnswer: (address: string, location: GeoPoint | undefined) => void,
  placed?: Pick<Site, 'address' | 'location'>,
) {
  const toast = useToast()
  const [isGeocoding, setIsGeocoding] = useState(false)
  const [isUnknown, setIsUnknown] = useState(false)
  const running = useRef<{ timer?: ReturnType<typeof setTimeout>; request?: AbortController }>({})

  function cancel() {
    clearTimeout(running.current.timer)
    running.current.request?.abort()
    running.current = {}
    setIsGeocoding(false)
    setIsUnknown(false)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: what runs when the form closes is in the ref.
  useEffect(() => cancel, [])

  async function lookUp(address: string): Promise<void> {
    cancel()
    if (address.trim().length < MIN_ADDRESS_LENGTH) return
    const request = new AbortController()
    running.current.request = request
    setIsGeocoding(true)
    const { result, error } = await geocodeAddress(address, { signal: request.signal })
    const isSamePlace = result && placed && (await isFoundAt(result, placed.address, request.signal))
    if (request.signal.aborted) return
    setIsGeocoding(false)
    setIsUnknown(!result)
    // The map service does not answer: the address may well be known.
    if (error?.code === 'API_ERROR') return
    if (error?.code === 'SUSPICIOUS_LOCATION') toast.error('Location Mismatch', error.message)
    if (result?.confidence === 'low') {
      toast.warning('Location Uncertain', 'The geocoded location may not be accurate. Consider verifying with GPS.')
    }
    // Somebody may have moved the site from there to its gate.
    const place = isSamePlace ? placed.location : result
    onAnswer(address, place && { lat: place.lat, lng: place.lng, timestamp: Date.now() })
  }

  function schedule(address: string, delayMs = TYPING_PAUSE_MS) {
    cancel()
    if (address.trim().length >= MIN_ADDRESS_LENGTH) {
      running.current.timer = setTimeout(() => void lookUp(address), delayMs)
    }
  }

  return { isGeocoding, isUnknown, lookUp, schedule, cancel }
}

async function isFoundAt({ lat, lng }: GeocodeResult, address: string, signal: AbortSignal): Promise<boolean> {
  const { result } = await geocodeAddress(address, { signal })
  return result !== undefined && calculateDistance(lat, lng, result.lat, result.lng) < SAME_PLACE_M
}
