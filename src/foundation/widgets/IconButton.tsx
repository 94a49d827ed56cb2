import type { ComponentProps } from 'react'

interface IconButtonProps extends ComponentProps<'button'> {
  /** For those who can't see the icon. */
  label: string
}

export const IconButton = ({ label, className = '', ...button }: IconButtonProps) => (
  <button type="button" className={`m-icon-button ${className}`} aria-label={label} {...button} />
)
