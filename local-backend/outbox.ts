import type { Database } from './context.ts'

const LOOK_EVERY_MS = 1000

interface Mail {
  id: number
  payload: { to?: string | string[]; subject?: string; html?: string; text?: string }
}

/** Tells of each new mail with its links, so that invitations and resets can be followed without a mailbox. */
export function watchOutbox(database: Database, tell: (line: string) => void): () => void {
  let lastId: number | null = null

  async function look(): Promise<void> {
    const mails = await database.ownerTransaction(async (transaction) => {
      const { rows } = await transaction.query<Mail>(
        `select id::int as id, payload from public.outbox where kind = 'email' and id > $1 order by id`,
        [lastId ?? 0],
      )
      return rows
    })
    // What already lay there at the start is old news.
    if (lastId !== null) for (const mail of mails) tell(describeMail(mail))
    lastId = mails.at(-1)?.id ?? lastId ?? 0
  }

  void look()
  const timer = setInterval(() => void look(), LOOK_EVERY_MS)
  return () => clearInterval(timer)
}

function describeMail({ payload: { to, subject, html = '', text = '' } }: Mail): string {
  const links = new Set(`${html} ${text}`.match(/https?:\/\/[^\s"'<>]+/g))
  const lines = [...links].map((link) => `\n          ${link.replaceAll('&amp;', '&')}`)
  return `Mail      to ${[to].flat().join(', ')}: ${subject}${lines.join('')}`
}
