import { type Parameters, readParameters } from './parameters.ts'

export const OBJECT_TYPE = 'application/vnd.pgrst.object+json'

/** What a request asks for, read once. */
export interface Call {
  method: string
  /** GET and HEAD change nothing. */
  isRead: boolean
  query: URLSearchParams
  parameters: Parameters
  body: string
  wantsCount: boolean
  wantsOne: boolean
  wantsRows: boolean
  prefer: string
}

export interface Result {
  /** JSON as Postgres wrote it; null where nothing is to be told. */
  body: string | null
  /** A function's single value, which is no list of rows even when it begins like one. */
  isValue?: boolean
  count: number
  total: number | null
}

export async function readCall(request: Request, query: URLSearchParams): Promise<Call> {
  const prefer = request.headers.get('prefer') ?? ''
  return {
    method: request.method,
    isRead: request.method === 'GET' || request.method === 'HEAD',
    query,
    parameters: readParameters(query),
    body: await request.text(),
    wantsCount: /count=(exact|planned|estimated)/.test(prefer),
    wantsOne: (request.headers.get('accept') ?? '').includes(OBJECT_TYPE),
    wantsRows: prefer.includes('return=representation'),
    prefer,
  }
}
