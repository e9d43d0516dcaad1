import { useEffect, useState } from 'react'
import { connectivityService } from '../services/connectivityService'

const forceCheck = () => connectivityService.forceCheck()

/** Whether the backend answers, and how fast. The first screen that asks starts the probes, which then go on. */
export function useConnectivity() {
  const [status, setStatus] = useState(() => connectivityService.getStatus())

  useEffect(() => {
    connectivityService.start()
    return connectivityService.subscribe(setStatus)
  }, [])

  return { ...status, forceCheck }
}
