import type { BackendKeys } from '../context.ts'
import { StorageError } from './errors.ts'

/** An address that opens one object for everybody who holds it, until it expires. */
export function signObject(keys: BackendKeys, bucketId: string, name: string, expiresInS: number): string {
  const now = Math.floor(Date.now() / 1000)
  const token = keys.sign({ url: `${bucketId}/${name}`, iat: now, exp: now + expiresInS })
  return `/object/sign/${bucketId}/${name}?token=${token}`
}

export function checkSignature(keys: BackendKeys, bucketId: string, name: string, token: string | null): void {
  const result = keys.verify(token ?? '')
  if ('error' in result) {
    throw new StorageError(400, 'InvalidJWT', result.error === 'expired' ? 'jwt expired' : 'Invalid signature')
  }
  if (result.claims.url !== `${bucketId}/${name}`) {
    throw new StorageError(400, 'InvalidSignature', 'The signature does not belong to this object')
  }
}
