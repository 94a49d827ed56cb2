import { type ReactNode, useId } from 'react'

interface RowProps {
  title: ReactNode
  detail?: ReactNode
  /** Short text at the end of the title's line. */
  value?: ReactNode
  icon?: ReactNode
  /** Marks and further controls at the very end; these take their own taps. */
  end?: ReactNode
  /** Makes the whole row a button. */
  onClick?: () => void
  /** Makes it a switch that shows this state; `onClick` toggles it. */
  checked?: boolean
  danger?: boolean
  disabled?: boolean
  /** The user returns from where it led: keys and screen readers go on from here. */
  autoFocus?: boolean
}

/** One line of a Section: a fact, a way onwards, or a switch. */
export function Row({
  title,
  detail,
  value,
  icon,
  end,
  onClick,
  checked,
  danger,
  disabled,
  autoFocus,
}: RowProps) {
  const id = useId()
  const content = (
    <>
      {icon && <span className="m-row-icon">{icon}</span>}
      <span className="m-row-texts">
        <span id={`${id}-title`} className="m-row-title">
          {title}
        </span>
        {detail && (
          <span id={`${id}-detail`} className="m-row-detail">
            {detail}
          </span>
        )}
      </span>
      {value && (
        <span id={`${id}-value`} className="m-row-value">
          {value}
        </span>
      )}
    </>
  )

  return (
    <div className={`m-row ${danger ? 'is-danger' : ''}`}>
      {onClick ? (
        <button
          type="button"
          className="m-row-main"
          {...(checked !== undefined && { role: 'switch', 'aria-checked': checked })}
          aria-labelledby={`${id}-title`}
          aria-describedby={`${id}-detail ${id}-value`}
          disabled={disabled}
          // biome-ignore lint/a11y/noAutofocus: only where the user comes back to it
          autoFocus={autoFocus}
          onClick={onClick}
        >
          {content}
        </button>
      ) : (
        <div className="m-row-main">{content}</div>
      )}
      {end && <span className="m-row-end">{end}</span>}
      {checked !== undefined && <span className={`m-switch ${checked ? 'is-on' : ''}`} />}
    </div>
  )
}
