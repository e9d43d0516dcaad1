import type { ReportShareLink } from '../../../services/reportShareService'
import { formatReportDateTime } from '../../../utils/reports/reportDateTime'
import { CopyButton } from '../../ui/CopyButton'
import { Dialog } from '../../ui/Dialog'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'

interface ShareLinkDialogProps {
  link: ReportShareLink
  onClose: () => void
}

/** Browsers may refuse the clipboard to what answers late: the link then waits here for a press of its own. */
export function ShareLinkDialog({ link, onClose }: ShareLinkDialogProps) {
  return (
    <Dialog
      hasEntries
      size="sm"
      title="Secure Link Created"
      description={`Expires ${formatReportDateTime(link.expiresAt)}`}
      onClose={onClose}
      footer={<CopyButton hasLabel size="md" text={link.shareUrl} />}
    >
      <Field label="Secure Link">
        <Input readOnly value={link.shareUrl} onFocus={({ target }) => target.select()} />
      </Field>
    </Dialog>
  )
}
