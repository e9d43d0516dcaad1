import type { MailLink } from '../../utils/mailLink'
import { Button } from '../ui/Button'
import { AuthFrame } from './AuthFrame'

const TEXTS = {
  signup: { title: 'Confirm Your Email', description: 'One more step, and your account is ready.', button: 'Confirm' },
  recovery: { title: 'Reset Your Password', description: 'Go on to choose a new one.', button: 'Continue' },
}

/** Companies' mail scanners open each link before its reader does: only a press uses it up. */
export function MailLinkCard({ link: { kind, url } }: { link: MailLink }) {
  const { title, description, button } = TEXTS[kind]
  return (
    <AuthFrame title={title} description={description}>
      <Button variant="primary" size="lg" className="w-full" onClick={() => window.location.assign(url)}>
        {button}
      </Button>
    </AuthFrame>
  )
}
