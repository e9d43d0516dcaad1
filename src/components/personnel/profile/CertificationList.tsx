import { useState } from 'react'
import type { Certification } from '../../../types/user'
import { formatExpiryDay } from '../../../utils/expiryDay'
import { getExpiryState } from '../../../utils/guardCard'
import { DATE } from '../../../utils/timeOfDay'
import { CardPicture } from '../../media/CardPicture'
import { CertificationViewer } from '../../media/CertificationViewer'
import { Badge } from '../../ui/Badge'
import { Card } from '../../ui/Card'

export function CertificationList({ certifications }: { certifications: Certification[] }) {
  const [shown, setShown] = useState<Certification | null>(null)
  return (
    <Card isFlush title="Certifications" actions={<Badge variant="neutral">{certifications.length}</Badge>}>
      <ul className="divide-y">
        {certifications.map((certification) => (
          <CertificationRow
            key={certification.id}
            certification={certification}
            onShow={() => setShown(certification)}
          />
        ))}
      </ul>
      {shown && <CertificationViewer shown={shown} onClose={() => setShown(null)} />}
    </Card>
  )
}

function CertificationRow({ certification, onShow }: { certification: Certification; onShow: () => void }) {
  const { title, imageUrl, dateAdded, expiration } = certification
  const expiry = expiration ? getExpiryState(expiration) : 'ACTIVE'
  const isExpired = expiry === 'EXPIRED'
  const isExpiring = expiry === 'EXPIRING'
  return (
    <li className="flex items-center gap-3 px-4 py-3 text-sm sm:px-5">
      <button
        type="button"
        aria-label={`Show ${title}`}
        disabled={!imageUrl}
        onClick={onShow}
        className="shrink-0 overflow-hidden rounded-lg border"
      >
        <CardPicture picture={imageUrl} alt={title} className="h-11 w-16 object-cover" />
      </button>
      <div className="min-w-0 flex-1">
        <p className="font-semibold wrap-anywhere">{title}</p>
        <p className="text-muted-foreground">Added: {DATE.format(dateAdded)}</p>
        {expiration && (
          <p className={isExpired ? 'text-destructive' : isExpiring ? 'text-warning' : 'text-muted-foreground'}>
            {isExpired ? 'EXPIRED' : isExpiring ? 'Expiring Soon' : ''} Exp: {formatExpiryDay(expiration, 'medium')}
          </p>
        )}
      </div>
      {(isExpired || isExpiring) && (
        <Badge size="sm" variant={isExpired ? 'danger' : 'warning'}>
          {isExpired ? 'Expired' : 'Expiring'}
        </Badge>
      )}
    </li>
  )
}
