import { Camera, LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { PLACEHOLDER_AVATAR_DOMAIN } from '../../config/constants'
import type { User } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { Avatar } from '../ui/Avatar'
import { Card } from '../ui/Card'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { PhoneInput } from '../ui/PhoneInput'
import { ProfileImageCapture } from './ProfileImageCapture'
import { useProfilePhoto } from './useProfilePhoto'

const PHOTO_SIZE_PX = 88
const PHONE_DIGITS = 10

interface ContactSectionProps {
  user: User
  onRename: (name: string) => void
  onPhone: (phone: string) => void
}

export function ContactSection({ user, onRename, onPhone }: ContactSectionProps) {
  const [isCaptureOpen, setIsCaptureOpen] = useState(false)
  const { photo: newestPhoto, isUploading: isPhotoUploading, change: changePhoto } = useProfilePhoto(user)
  const photo = newestPhoto?.includes(PLACEHOLDER_AVATAR_DOMAIN) ? undefined : newestPhoto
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
            <NameInput name={user.name ?? ''} onRename={onRename} />
          </Field>
          <PhoneField phone={user.phone ?? ''} onPhone={onPhone} />
        </div>
      </div>
      <ProfileImageCapture
        isOpen={isCaptureOpen}
        onClose={() => setIsCaptureOpen(false)}
        onCapture={changePhoto}
        currentImage={photo}
      />
    </Card>
  )
}

/** Takes whole numbers alone: after a call for help, the office rings this one. */
function PhoneField({ phone, onPhone }: { phone: string; onPhone: (phone: string) => void }) {
  const [half, setHalf] = useState<string | null>(null)
  const [isTyping, setIsTyping] = useState(false)
  const isShort = (text: string) => text !== '' && text.replace(/\D/g, '').length < PHONE_DIGITS
  const shown = half ?? phone
  return (
    <Field label="Phone Number" error={!isTyping && isShort(shown) ? 'Digits are missing.' : null}>
      <PhoneInput
        autoComplete="tel"
        placeholder="(555) 123-4567"
        value={shown}
        onFocus={() => setIsTyping(true)}
        onBlur={() => setIsTyping(false)}
        onType={(typed) => {
          setHalf(isShort(typed) ? typed : null)
          if (!isShort(typed)) onPhone(typed)
        }}
      />
    </Field>
  )
}

/** Takes the name when the field is left: half of one is another name, and costs the licence. */
function NameInput({ name, onRename }: { name: string; onRename: (name: string) => void }) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Input
      autoComplete="name"
      placeholder="Enter your name"
      value={typed ?? name}
      onChange={({ target }) => setTyped(target.value)}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
      onBlur={({ target }) => {
        // The phone was locked or another app opened: the person is still at it.
        if (document.activeElement === target) return
        const newName = target.value.trim()
        setTyped(null)
        if (newName && newName !== name.trim()) onRename(newName)
      }}
    />
  )
}
