import { Camera, LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { PLACEHOLDER_AVATAR_DOMAIN } from '../../../config/constants'
import type { User } from '../../../types/user'
import { classNames } from '../../../utils/classNames'
import { Avatar } from '../../ui/Avatar'
import { Card } from '../../ui/Card'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { PhoneInput } from '../../ui/PhoneInput'
import { ProfileImageCapture } from './ProfileImageCapture'

const PHOTO_SIZE_PX = 88

interface ContactSectionProps {
  user: User
  isPhotoUploading: boolean
  onPhoto: (dataUrl: string) => void
  onType: (changes: Partial<Pick<User, 'name' | 'phone'>>) => void
}

export function ContactSection({ user, isPhotoUploading, onPhoto, onType }: ContactSectionProps) {
  const [isCaptureOpen, setIsCaptureOpen] = useState(false)
  const photo = user.avatar?.includes(PLACEHOLDER_AVATAR_DOMAIN) ? undefined : user.avatar
  const Mark = isPhotoUploading ? LoaderCircle : Camera
  const markLook = classNames('size-6', isPhotoUploading && 'animate-spin')
  return (
    <Card title="Contact Information">
      <div className="flex gap-5 max-sm:flex-col max-sm:items-center">
        <button
          type="button"
          aria-label={photo ? 'Change photo' : 'Add Photo'}
          onClick={() => setIsCaptureOpen(true)}
          className="group relative size-22 shrink-0 rounded-full"
        >
          {photo ? (
            <>
              <Avatar src={photo} name={user.name} size={PHOTO_SIZE_PX} />
              <span
                className={classNames(
                  'absolute inset-0 grid place-items-center rounded-full bg-night/60 text-white transition-opacity',
                  !isPhotoUploading && 'opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100',
                )}
              >
                <Mark className={markLook} />
              </span>
            </>
          ) : (
            <span className="flex size-full flex-col items-center justify-center gap-1 rounded-full border-2 border-dashed border-border-strong text-xs font-semibold text-muted-foreground group-hover:border-primary group-hover:text-primary">
              <Mark className={markLook} />
              {!isPhotoUploading && 'Add Photo'}
            </span>
          )}
        </button>
        <div className="grid w-full min-w-0 gap-4 sm:grid-cols-2">
          <Field label="Full Name">
            <Input
              autoComplete="name"
              placeholder="Enter your name"
              value={user.name ?? ''}
              onChange={({ target }) => onType({ name: target.value })}
            />
          </Field>
          <Field label="Phone Number">
            <PhoneInput
              autoComplete="tel"
              placeholder="(555) 123-4567"
              value={user.phone ?? ''}
              onType={(phone) => onType({ phone })}
            />
          </Field>
        </div>
      </div>
      <ProfileImageCapture
        isOpen={isCaptureOpen}
        onClose={() => setIsCaptureOpen(false)}
        onCapture={onPhoto}
        currentImage={photo}
      />
    </Card>
  )
}
