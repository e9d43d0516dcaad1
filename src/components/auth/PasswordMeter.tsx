import { classNames } from '../../utils/classNames'
import { evaluatePasswordStrength } from '../../utils/passwordStrength'

const LOOKS = {
  weak: { label: 'Weak', bars: 1, bar: 'bg-destructive', text: 'text-destructive' },
  fair: { label: 'Fair', bars: 2, bar: 'bg-warning', text: 'text-warning' },
  strong: { label: 'Strong', bars: 3, bar: 'bg-success', text: 'text-success' },
}

export function PasswordMeter({ password }: { password: string }) {
  const { strength, message } = evaluatePasswordStrength(password)
  const look = LOOKS[strength]
  return (
    <div className={classNames('text-sm', look.text)}>
      <div className="flex items-center gap-1.5">
        {[1, 2, 3].map((bar) => (
          <span
            key={bar}
            className={classNames(
              'h-1 flex-1 rounded-full transition-colors',
              bar <= look.bars ? look.bar : 'bg-border-strong',
            )}
          />
        ))}
        <span className="ml-1.5 font-semibold">{look.label}</span>
      </div>
      <p>{message}</p>
    </div>
  )
}
