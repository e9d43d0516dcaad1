/*
 * Learns what a caller may do with a topic by trying a select and an insert under that caller's
 * role, in a transaction that ends with a throw. The answers are gathered in a plain object
 * outside it, so they outlast the undoing.
 */
import type { Caller, Database } from '../context.ts'

export interface TopicAccess {
  canRead: boolean
  canWrite: boolean
}

const UNDO = new Error('Undo the trial')

/** Asks the policies of `realtime.messages`, by a trial that leaves nothing behind. */
export async function checkTopicAccess(database: Database, caller: Caller, topic: string): Promise<TopicAccess> {
  const access = { canRead: false, canWrite: false }
  const message = `insert into realtime.messages (topic, extension) values ($1, 'broadcast')`
  await database
    .ownerTransaction(async (transaction) => {
      // Written before the role changes, so the select has a row to find if the policies show it.
      await transaction.query(message, [topic])
      await transaction.query(
        `select set_config('realtime.topic', $1, true), set_config('request.jwt.claims', $2, true), set_config('role', $3, true)`,
        [topic, JSON.stringify(caller.claims ?? {}), caller.role],
      )
      const { rows } = await transaction.query('select 1 from realtime.messages where topic = $1 limit 1', [topic])
      access.canRead = rows.length > 0
      await transaction.query(message, [topic])
      access.canWrite = true
      throw UNDO
    })
    .catch((error: Error & { code?: string }) => {
      // Code 42501 means refused: whatever was not reached stays false.
      if (error !== UNDO && error.code !== '42501') throw error
    })
  return access
}
