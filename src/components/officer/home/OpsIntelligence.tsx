import { LockKeyhole } from 'lucide-react'
import { useIsOnline } from '../../../controllers/useIsOnline'
import type { GuardDashboardStats } from '../../../types/guardDashboard'
import { classNames } from '../../../utils/classNames'
import { Fact } from '../../ui/Fact'

interface OpsIntelligenceProps {
  stats: GuardDashboardStats | null
  /** The app has a backend; whether that can be reached now is another matter. */
  isConnected: boolean
  isPatrolLive: boolean
}

/** The column beside the home on wide screens. */
export function OpsIntelligence({ stats, isConnected, isPatrolLive }: OpsIntelligenceProps) {
  const isOnline = useIsOnline() && isConnected
  const rows = [
    { value: stats?.totalShifts ?? '—', caption: 'Total Patrols Completed' },
    { value: stats ? `${Math.round(stats.totalHours)}h` : '—', caption: 'Hours on Record' },
    {
      value: stats?.lastShiftDate
        ? new Date(stats.lastShiftDate).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })
        : '—',
      caption: 'Last Shift Completed',
    },
  ]
  return (
    <aside aria-label="Ops Intelligence" className="flex flex-col gap-5 rounded-xl border bg-card p-4">
      <header>
        <h2 className="font-semibold">Ops Intelligence</h2>
        <p className="text-sm text-muted-foreground">Real-time system status</p>
      </header>
      <StateBar label="Connection" text={isOnline ? 'Online / Stable' : 'Offline'} share={isOnline ? 1 : 0.2} />
      <StateBar label="Patrol Status" text={isPatrolLive ? 'On Duty' : 'Off Duty'} share={isPatrolLive ? 1 : 0} />
      <section>
        <h3 className="text-label text-muted-foreground uppercase">Shift Summary</h3>
        <dl className="mt-1 divide-y font-mono font-semibold *:py-2">
          {rows.map(({ value, caption }) => (
            <Fact key={caption} label={caption}>
              {value}
            </Fact>
          ))}
        </dl>
      </section>
      <footer className="flex items-center gap-3 border-t pt-4">
        <LockKeyhole className="size-5 text-success" />
        <p className="text-sm">
          Active Encryption
          <span className="block text-muted-foreground">AES-256 GCM Secure</span>
        </p>
      </footer>
    </aside>
  )
}

function StateBar({ label, text, share }: { label: string; text: string; share: number }) {
  return (
    <div>
      <p className="flex justify-between gap-3 text-sm">
        <span className="text-muted-foreground">{label}</span>
        <span className="font-semibold">{text}</span>
      </p>
      <div className="mt-1.5 h-1 overflow-hidden rounded-full bg-muted">
        <div
          className={classNames(
            'h-full origin-left rounded-full transition-transform duration-1500 starting:scale-x-0',
            share === 1 ? 'bg-success' : 'bg-warning',
          )}
          style={{ transform: `scaleX(${share})` }}
        />
      </div>
    </div>
  )
}
