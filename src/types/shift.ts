/** `LOCKED` is set by the backend at a hard shift limit and only read by the client. */
export const ShiftStatus = { ACTIVE: 'ACTIVE', COMPLETED: 'COMPLETED', LOCKED: 'LOCKED' } as const
export type ShiftStatus = (typeof ShiftStatus)[keyof typeof ShiftStatus]
