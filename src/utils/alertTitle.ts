/** What the notification of an alert says first; `type` such as "EMERGENCY" or "MISSED_SCAN". */
export function formatAlertTitle(type: string): string {
  return type === 'EMERGENCY' ? 'EMERGENCY ALERT' : `Alert: ${type.replaceAll('_', ' ')}`
}
