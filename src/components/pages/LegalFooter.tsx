import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { SUPPORT_EMAIL } from '../../config/buildSettings'
import { LOGO_PATH } from '../../config/constants'
import { Logo } from '../ui/Logo'

export function LegalFooter() {
  return (
    <footer className="border-t bg-card pb-safe-bottom">
      <div className="mx-auto grid max-w-5xl grid-cols-2 gap-x-6 gap-y-8 px-page py-10 md:grid-cols-4">
        <div className="col-span-2 max-w-sm">
          <p className="flex items-center gap-3 font-bold tracking-widest">
            <Logo imageUrl={LOGO_PATH} className="size-8" />
            TARVOXEN QUARN
          </p>
          <p className="mt-3 text-sm text-pretty text-muted-foreground">
            The operating system for modern security agencies. Built by security professionals, for security
            professionals.
          </p>
        </div>
        <LinkColumn title="Product">
          <a href="/#features">Features</a>
          <a href="/login">Login</a>
        </LinkColumn>
        <LinkColumn title="Legal">
          <Link to="/terms">Terms of Service</Link>
          <Link to="/privacy">Privacy Policy</Link>
          <a href={`mailto:${SUPPORT_EMAIL}`}>Contact Support</a>
        </LinkColumn>
      </div>
      <div className="mx-auto max-w-5xl px-page">
        <p className="border-t py-5 text-sm text-muted-foreground">
          © {new Date().getFullYear()} Tarvoxen Quarn. All rights reserved.
        </p>
      </div>
    </footer>
  )
}

function LinkColumn({ title, children }: { title: string; children: ReactNode }) {
  return (
    <nav
      aria-label={title}
      className="flex flex-col items-start text-sm text-muted-foreground *:[a]:flex *:[a]:min-h-11 *:[a]:items-center *:[a]:hover:text-foreground"
    >
      <h2 className="pb-1 text-label text-foreground uppercase">{title}</h2>
      {children}
    </nav>
  )
}
