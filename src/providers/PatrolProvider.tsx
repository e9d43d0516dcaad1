import { createContext, type ReactNode, useContext } from 'react'
import type { PatrolContextValue } from '../types/patrol'

/** Until patrols can be started here, nobody is on one. */
const NO_PATROL: PatrolContextValue = {
  activeSite: null,
  shiftStartTime: null,
  shiftId: null,
  isStartingPatrol: false,
  isEndingShift: false,
  isSessionRestored: true,
  startPatrol: async () => false,
  endShift: async () => false,
  restoreSession: async () => {},
  clearPatrolSession: () => {},
}

export const PatrolContext = createContext<PatrolContextValue | null>(null)

export function PatrolProvider({ children }: { children: ReactNode }) {
  return <PatrolContext value={NO_PATROL}>{children}</PatrolContext>
}

export function usePatrol(): PatrolContextValue {
  const value = useContext(PatrolContext)
  if (!value) throw new Error('usePatrol must be used within a PatrolProvider')
  return value
}
