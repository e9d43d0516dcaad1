import { ArrowLeft } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { Link, useLocation } from 'react-router'
import { SUPPORT_EMAIL } from '../../config/buildSettings'
import { LOGO_PATH } from '../../config/constants'
import { formatReportDate } from '../../utils/reports/reportDateTime'
import { BUTTON_LOOKS, BUTTON_SIZES } from '../ui/buttonLooks'
import { Logo } from '../ui/Logo'
import { LegalFooter } from './LegalFooter'

interface LegalPageProps {
  title: string
  /** Day of the last change to the text, such as "2026-03-01". */
  revisedOn: string
  /** `LegalSection`s. */
  children: ReactNode
}

export function LegalPage({ title, revisedOn, children }: LegalPageProps) {
  const { key } = useLocation()
  // The pages link to each other, and to themselves, from their far ends.
  // biome-ignore lint/correctness/useExhaustiveDependencies: every press on a link has a key of its own.
  useEffect(() => void window.scrollTo(0, 0), [key])

  return (
    <div className="relative isolate min-h-dvh">
      <div
        aria-hidden
        className="absolute inset-x-0 top-0 -z-10 h-96 bg-[radial-gradient(60%_100%_at_50%_0%,--alpha(var(--color-primary)/12%),transparent)]"
      />
      <header className="sticky top-0 z-bar border-b bg-background/80 pt-safe-top backdrop-blur-lg">
        <div className="mx-auto flex min-h-16 max-w-5xl flex-wrap items-center justify-between gap-x-3 px-page py-2.5">
          <Link to="/" className="flex min-h-11 items-center gap-3 rounded-xl font-bold tracking-widest">
            <Logo imageUrl={LOGO_PATH} className="size-8" />
            <span className="max-sm:text-sm">TARVOXEN QUARN</span>
          </Link>
          <Link to="/" className={`${BUTTON_LOOKS.secondary} ${BUTTON_SIZES.md}`}>
            <ArrowLeft className="size-4" />
            <span className="sm:hidden">Back</span>
            <span className="max-sm:hidden">Back to Home</span>
          </Link>
        </div>
      </header>
      <main className="mx-auto max-w-5xl px-page py-8 sm:py-14">
        <article className="rounded-2xl border bg-card px-5 py-8 sm:px-12 sm:py-12">
          <div className="mx-auto max-w-prose">
            <h1 className="text-3xl font-bold tracking-tight sm:text-4xl">{title}</h1>
            <p className="mt-4 border-b pb-6 font-mono text-sm text-muted-foreground">
              LAST_UPDATED: {formatReportDate(revisedOn, { month: 'short' }).toUpperCase()}
            </p>
            {children}
          </div>
        </article>
      </main>
      <LegalFooter />
    </div>
  )
}

export function LegalSection({ number, title, children }: { number: number; title: string; children: ReactNode }) {
  return (
    <section className="mt-8 space-y-3 leading-relaxed text-muted-foreground [&_ul]:list-disc [&_ul]:space-y-1.5 [&_ul]:pl-5 [&_ul]:marker:text-primary">
      <h2 className="text-lg font-semibold text-foreground">
        <span className="mr-1 font-mono text-primary">{number}.</span> {title}
      </h2>
      {children}
    </section>
  )
}

export function SupportLink() {
  return (
    <a href={`mailto:${SUPPORT_EMAIL}`} className="font-medium wrap-anywhere text-primary hover:underline">
      {SUPPORT_EMAIL}
    </a>
  )
}
