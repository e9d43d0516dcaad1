import { useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useAuth } from '../../../providers/AuthProvider'
import { useData } from '../../../providers/DataProvider'
import { type User, UserRole } from '../../../types/user'
import { formatPhoneNumber } from '../../../utils/formatters'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'

export function EditProfileDialog({ user, onClose }: { user: User; onClose: () => void }) {
  const { currentUser, updateCurrentUser } = useAuth()
  const { updateUser } = useData()
  // The person as they were when the form opened: only what was changed since is saved.
  const [original] = useState({ ...user, email: user.email ?? '', phone: user.phone ?? '' })
  const [form, setForm] = useState({ name: original.name, email: original.email, phone: original.phone })
  const change = (changes: Partial<typeof form>) => setForm((previous) => ({ ...previous, ...changes }))

  const save = useAction(
    async () => {
      const saved = await updateUser({ ...original, ...form }, original)
      if (saved.id === currentUser?.id) updateCurrentUser(saved)
      onClose()
    },
    { title: 'Save Failed' },
  )

  const canSave = form.name.trim() !== ''

  return (
    <Dialog
      isForm
      onEnter={canSave ? save.run : undefined}
      size="sm"
      title="Edit Profile"
      onClose={onClose}
      isLocked={save.isBusy}
      footer={
        <>
          <Button variant="ghost" disabled={save.isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="primary" isBusy={save.isBusy} disabled={!canSave} onClick={save.run}>
            Save Changes
          </Button>
        </>
      }
    >
      <div className="grid gap-4">
        <Field label="Name">
          <Input placeholder="Name" value={form.name} onChange={({ target }) => change({ name: target.value })} />
        </Field>
        <Field label="Email" hint="Does not change the address that the person signs in with.">
          <Input
            type="email"
            placeholder="Email"
            value={form.email}
            onChange={({ target }) => change({ email: target.value })}
          />
        </Field>
        <Field label="Phone">
          <Input
            type="tel"
            placeholder="Phone"
            value={form.phone}
            onChange={({ target }) => change({ phone: formatPhoneNumber(target.value) })}
          />
        </Field>
        <div className="text-sm">
          <p className="font-medium">Role</p>
          <p className="text-muted-foreground">{user.role === UserRole.ADMIN ? 'Admin' : 'Security Officer'}</p>
        </div>
      </div>
    </Dialog>
  )
}
