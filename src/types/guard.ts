/** An officer's live status. `ON_PATROL` and `INCIDENT` count as active. */
export const GuardStatus = {
  OFF_DUTY: 'OFF_DUTY',
  ON_PATROL: 'ON_PATROL',
  IDLE: 'IDLE',
  INCIDENT: 'INCIDENT',
} as const
export type GuardStatus = (typeof GuardStatus)[keyof typeof GuardStatus]
