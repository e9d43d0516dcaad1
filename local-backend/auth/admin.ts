import { AuthError } from './errors.ts'
import type { AuthRequest } from './request.ts'
import { readUser, readUserPage } from './users.ts'

export async function listUsers(request: AuthRequest): Promise<Response> {
  requireService(request)
  const page = Number(request.query.get('page')) || 1
  const perPage = Number(request.query.get('per_page')) || 50
  const { users, total } = await request.context.database.ownerTransaction((transaction) =>
    readUserPage(transaction, page, perPage),
  )
  return Response.json({ users, aud: 'authenticated' }, { headers: { 'x-total-count': String(total) } })
}

export async function readUserById(request: AuthRequest, id: string): Promise<Response> {
  requireService(request)
  return request.context.database.ownerTransaction(async (transaction) =>
    Response.json(await readUser(transaction, id)),
  )
}

export async function deleteUser(request: AuthRequest, id: string): Promise<Response> {
  requireService(request)
  return request.context.database.ownerTransaction(async (transaction) => {
    const user = await readUser(transaction, id)
    await transaction.query('delete from auth.users where id = $1', [id])
    return Response.json(user)
  })
}

function requireService({ caller }: AuthRequest): void {
  if (caller.role !== 'service_role') throw new AuthError(403, 'not_admin', 'User not allowed')
}
