/** What an agency puts at the head of its documents and mails. */
export interface Agency {
  name: string
  phone: string | null
  /** A web or data address. */
  logoUrl: string | null
}
