import { useState } from 'react'
import { useNavigate } from 'react-router'
import { openRecoveryLink } from '../../services/recoveryLink'
import type { MailLink } from '../../utils/mailLink'
import { Button } from '../ui/Button'
import { AuthFrame } from './AuthFrame'

const TEXTS = {
  signup: { title: 'Confirm Your Email', description: 'One more step, and your account is ready.', button: 'Confirm' },
  recovery: { title: 'Reset Your Password', description: 'Go on to choose a new one.', button: 'Continue' },
}

/** Companies' mail scanners open each link before its reader does: only a press uses it up. */
export function MailLinkCard({ link }: { link: MailLink }) {
  const { title, description, button } = TEXTS[link.kind]
  const [isBusy, setIsBusy] = useState(false)
  const navigate = useNavigate()

  async function follow() {
    setIsBusy(true)
    const page = link.kind === 'recovery' && (await openRecoveryLink(link).catch(() => null))
    setIsBusy(false)
    if (page) await navigate(page, { replace: true })
    // After a failure, this comes back with the reason.
    else window.location.assign(link.url)
  }

  return (
    <AuthFrame title={title} description={description}>
      <Button variant="primary" size="lg" className="w-full" isBusy={isBusy} onClick={() => void follow()}>
        {button}
      </Button>
    </AuthFrame>
  )
}
