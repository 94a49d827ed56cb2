import { type ComponentProps, type ReactNode, useId } from 'react'

interface FieldTexts {
  label: string
  hint?: ReactNode
  error?: ReactNode
}

interface TextFieldProps extends ComponentProps<'input'>, FieldTexts {
  /** Named by its placeholder, for forms of a few well-known fields. */
  plain?: boolean
  /** Beside the field, such as the button that sends a code. */
  end?: ReactNode
}

/** A line to type in, with its label above and what is wrong with it below. */
export function TextField({ label, plain, hint, error, end, ...input }: TextFieldProps) {
  const id = useId()
  return (
    <Field id={id} label={label} plain={plain} hint={hint} error={error}>
      <div className="m-field-line">
        <input
          className="m-input"
          placeholder={plain ? label : undefined}
          {...fieldAttributes(id, error)}
          {...input}
        />
        {end}
      </div>
    </Field>
  )
}

/** The same for texts of several lines. */
export function TextArea({ label, hint, error, ...area }: ComponentProps<'textarea'> & FieldTexts) {
  const id = useId()
  return (
    <Field id={id} label={label} hint={hint} error={error}>
      <textarea className="m-input" {...fieldAttributes(id, error)} {...area} />
    </Field>
  )
}

const fieldAttributes = (id: string, error: ReactNode) => ({
  id,
  'aria-invalid': Boolean(error),
  'aria-describedby': `${id}-hint`,
})

function Field({
  id,
  label,
  plain,
  hint,
  error,
  children,
}: FieldTexts & { id: string; plain?: boolean; children: ReactNode }) {
  return (
    <div className="m-field">
      <label className={plain ? 'sr-only' : 'm-field-label'} htmlFor={id}>
        {label}
      </label>
      {children}
      {(error || hint) && (
        <p id={`${id}-hint`} className={`m-field-hint ${error ? 'is-error' : ''}`}>
          {error || hint}
        </p>
      )}
    </div>
  )
}
