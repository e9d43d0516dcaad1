/** A client company of the agency. */
export interface Client {
  id: string
  name: string
  industry: string
  contactName: string
  /** May hold several addresses, separated by ";" or ",". */
  contactEmail: string
  contactPhone: string
  address: string
}
