import type { ComponentProps } from 'react'

/** A field that its placeholder names, for forms of a few well-known ones. */
export const PlainField = ({ label, ...input }: ComponentProps<'input'> & { label: string }) => (
  <input className="m-input" aria-label={label} placeholder={label} {...input} />
)
