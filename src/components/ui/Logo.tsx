import { useState } from 'react'
import { classNames } from '../../utils/classNames'

interface LogoProps {
  className?: string
  imageUrl?: string
}

/** The brand's logo; `className` sizes it. Without a working picture it is a line emblem in the text colour. */
export function Logo({ className, imageUrl }: LogoProps) {
  const [hasFailed, setHasFailed] = useState(false)

  if (imageUrl && !hasFailed) {
    return (
      <img
        src={imageUrl}
        alt="Tarvoxen Quarn Logo"
        onError={() => setHasFailed(true)}
        className={classNames('object-contain', className)}
      />
    )
  }
  return (
    <svg
      role="img"
      aria-label="Tarvoxen Quarn Logo"
      viewBox="0 0 100 100"
      fill="none"
      stroke="currentColor"
      strokeWidth="2"
      strokeLinecap="round"
      strokeLinejoin="round"
      className={className}
    >
      <path d="M50 6 87 19v13H13V19Z" />
      <path d="M13 40h32v51C25 82 13 69 13 49Z" />
      <path d="M87 40H55v51c20-9 32-22 32-42Z" />
      <g fill="currentColor" stroke="none">
        <circle cx="50" cy="36" r="2" />
        <circle cx="50" cy="56" r="2" />
        <circle cx="50" cy="76" r="2" />
      </g>
    </svg>
  )
}
