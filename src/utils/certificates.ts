/** A renewed certificate may stand beside the old one. Takes them, and gives them back, in the order of their last days. */
export function dropRenewed<Certificate extends { user_id: string; title: string }>(
  certificates: Certificate[],
): Certificate[] {
  const byTitle = new Map(certificates.map((own) => [`${own.user_id} ${own.title.trim().toLowerCase()}`, own]))
  const newest = new Set(byTitle.values())
  return certificates.filter((certificate) => newest.has(certificate))
}
