import { ImageUp, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Certification } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { formatExpiryDay } from '../../utils/expiryDay'
import { type ExpiryState, getExpiryState } from '../../utils/guardCard'
import { CardPicture } from '../media/CardPicture'
import { CertificationViewer } from '../media/CertificationViewer'
import { Button, IconButton } from '../ui/Button'
import { Card } from '../ui/Card'
import { ConfirmDialog } from '../ui/ConfirmDialog'
import { DateField } from '../ui/DateField'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { useCertificationEntry } from './useCertificationEntry'

interface CertificationsSectionProps {
  userId: string
  certifications: Certification[]
  onChange: (certifications: Certification[]) => void
}

export function CertificationsSection({ userId, certifications, onChange }: CertificationsSectionProps) {
  const [viewed, setViewed] = useState<Certification | null>(null)
  const [removed, askRemoval] = useState<Certification | null>(null)
  return (
    <Card title="Additional Certifications" isFlush>
      <CertificationEntry userId={userId} onAdd={(added) => onChange([...certifications, added])} />
      {certifications.length === 0 ? (
        <p className="px-4 py-6 text-center text-sm text-muted-foreground sm:px-5">
          No certifications added yet. Use the form above to add one.
        </p>
      ) : (
        <ul className="divide-y">
          {certifications.map((certification) => (
            <CertificationRow
              key={certification.id}
              certification={certification}
              onView={() => setViewed(certification)}
              onRemove={() => askRemoval(certification)}
            />
          ))}
        </ul>
      )}
      {viewed && <CertificationViewer shown={viewed} onClose={() => setViewed(null)} />}
      {removed && (
        <ConfirmDialog
          title={`Remove ${removed.title}?`}
          confirmLabel="Remove"
          isDestructive
          // Each save gives all of them new ids.
          onConfirm={async () =>
            onChange(
              certifications.filter(
                ({ title, dateAdded }) => title !== removed.title || dateAdded !== removed.dateAdded,
              ),
            )
          }
          onClose={() => askRemoval(null)}
        >
          Your agency no longer sees it. To add it again, you need a new picture.
        </ConfirmDialog>
      )}
    </Card>
  )
}

function CertificationEntry({ userId, onAdd }: { userId: string; onAdd: (added: Certification) => void }) {
  const entry = useCertificationEntry(userId, onAdd)
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        entry.add()
      }}
      className="grid items-end gap-4 border-b px-4 py-4 sm:grid-cols-2 sm:px-5"
    >
      <Input
        aria-label="Certification Title"
        placeholder="Certification Title (e.g. CPR/AED)"
        value={entry.title}
        onChange={({ target }) => entry.setTitle(target.value)}
        className="sm:col-span-2"
      />
      <Field label="Expiration (optional):">
        <DateField value={entry.expiryDay} onChange={entry.setExpiryDay} />
      </Field>
      <div className="flex items-center gap-3">
        <input
          ref={entry.picker}
          type="file"
          accept="image/*"
          hidden
          onChange={({ target }) => {
            entry.chooseImage(target.files?.[0])
            target.value = ''
          }}
        />
        <Button
          icon={ImageUp}
          isBusy={entry.isUploading}
          onClick={() => entry.picker.current?.click()}
          className="flex-1"
        >
          {entry.image ? 'Image Selected' : 'Upload Image'}
        </Button>
        {entry.image && (
          <CardPicture picture={entry.image} alt="Selected certificate" className="size-11 rounded-lg object-cover" />
        )}
      </div>
      <Button
        type="submit"
        variant="outline"
        icon={Plus}
        disabled={!entry.title || !entry.image}
        className="sm:col-span-2 sm:justify-self-end"
      >
        Add Certification
      </Button>
    </form>
  )
}

const EXPIRY_LOOKS: Record<ExpiryState, { text: string; look: string; edge: string }> = {
  ACTIVE: { text: '', look: 'text-muted-foreground', edge: 'border-transparent' },
  EXPIRING: { text: '⏰ Expiring Soon', look: 'text-warning', edge: 'border-warning' },
  EXPIRED: { text: '⚠️ EXPIRED', look: 'text-destructive', edge: 'border-destructive' },
}

interface CertificationRowProps {
  certification: Certification
  onView: () => void
  onRemove: () => void
}

function CertificationRow({ certification, onView, onRemove }: CertificationRowProps) {
  const { title, imageUrl, dateAdded, expiration } = certification
  const expiry = EXPIRY_LOOKS[expiration ? getExpiryState(expiration) : 'ACTIVE']
  return (
    <li className={classNames('flex items-center gap-3 border-l-3 px-4 py-3 sm:px-5', expiry.edge)}>
      <button
        type="button"
        aria-label={`View ${title} certification`}
        onClick={onView}
        className="size-14 shrink-0 overflow-hidden rounded-lg border"
      >
        <CardPicture picture={imageUrl} alt="" className="size-full object-cover" />
      </button>
      <div className="min-w-0 flex-1 text-sm">
        <p className="font-semibold wrap-anywhere">{title}</p>
        <p className="text-muted-foreground">Added: {new Date(dateAdded).toLocaleDateString()}</p>
        {expiration && (
          <p className={expiry.look}>
            {expiry.text} Exp: {formatExpiryDay(expiration)}
          </p>
        )}
      </div>
      <IconButton icon={Trash2} label={`Remove ${title} certification`} onClick={onRemove} />
    </li>
  )
}
