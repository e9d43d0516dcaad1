import { LoaderCircle, Mail, Plus, Send } from 'lucide-react'
import { Button } from '../../ui/Button'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { addRecipientToList } from './recipients'
import type { SiteReportDelivery } from './useSiteReportDelivery'

interface SiteReportSharePanelProps {
  delivery: SiteReportDelivery
  isLoadingMedia: boolean
}

export function SiteReportSharePanel({ delivery, isLoadingMedia }: SiteReportSharePanelProps) {
  const { recipients, setRecipients, suggestions, isSharing } = delivery
  return (
    <section aria-label="Share Site Report" className="space-y-3 rounded-xl border bg-card p-4">
      <div>
        <h3 className="flex items-center gap-2 font-semibold">
          Share Site Report
          {delivery.isLoadingSuggestions && <LoaderCircle className="size-4 animate-spin text-primary" />}
        </h3>
        <p className="text-muted-foreground">
          Send the generated report directly to the client email entered below, or open an email draft as a manual
          fallback.
        </p>
      </div>
      {suggestions.length > 0 && (
        <div className="flex flex-wrap gap-2">
          {suggestions.map((address) => (
            <Button
              key={address}
              size="sm"
              icon={Plus}
              onClick={() => setRecipients(addRecipientToList(recipients, address))}
              className="font-normal! tracking-normal! normal-case!"
            >
              {address}
            </Button>
          ))}
        </div>
      )}
      <Field
        label="Client Email"
        hint="Separate multiple recipients with commas. Suggested client contacts appear above when available."
      >
        <Input
          value={recipients}
          inputMode="email"
          autoComplete="off"
          placeholder="client@example.com, manager@example.com"
          onChange={(event) => setRecipients(event.target.value)}
        />
      </Field>
      <div className="flex gap-2 max-sm:*:flex-1 max-sm:*:px-2!">
        <Button
          variant="primary"
          icon={Send}
          isBusy={isSharing}
          disabled={isLoadingMedia}
          onClick={() => void delivery.shareSiteReportByEmail()}
        >
          Share Report
        </Button>
        <Button
          icon={Mail}
          disabled={isSharing || isLoadingMedia}
          onClick={() => void delivery.openSiteReportEmailDraft()}
        >
          Email Draft
        </Button>
      </div>
    </section>
  )
}
