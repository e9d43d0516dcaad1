import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '../../providers/AuthProvider'
import { readEndReason } from '../../providers/auth/authStore'
import { keepReturnAddress } from '../../utils/returnAddress'
import { NewOrganizationScreen } from './screens'

/** Lets in whoever is signed in and has an organisation. Anybody else comes back to this page later. */
export function AuthGate({ children }: { children: ReactNode }) {
  const { currentUser, passwordRecoveryPending, needsOrganization } = useAuth()
  const [lastUserId, setLastUserId] = useState(currentUser?.id)
  if (currentUser && currentUser.id !== lastUserId) setLastUserId(currentUser.id)

  // Whoever signs out leaves no way behind; only somebody who was signed out comes back to it.
  if (!currentUser && lastUserId && !readEndReason()) return <ToSignIn />
  if (!currentUser || passwordRecoveryPending) return <WayToSignIn userId={lastUserId} />
  return needsOrganization ? <NewOrganizationScreen user={currentUser} /> : children
}

function WayToSignIn({ userId }: { userId?: string }) {
  const { pathname, search, hash } = useLocation()
  useLayoutEffect(() => keepReturnAddress({ path: pathname + search + hash, userId }), [pathname, search, hash, userId])
  return <ToSignIn />
}

function ToSignIn() {
  const navigate = useNavigate()
  useEffect(() => {
    const leave = () => void navigate('/login', { replace: true })
    leave()
    // A form that was open takes its own entry out of the browser's history, which leads back to this page.
    window.addEventListener('popstate', leave)
    return () => window.removeEventListener('popstate', leave)
  }, [navigate])
  return null
}
