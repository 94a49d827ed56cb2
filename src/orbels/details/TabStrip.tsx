import { type KeyboardEvent, useEffect, useRef } from 'react'

interface TabStripProps<Tab extends string> {
  tabs: readonly { id: Tab; label: string }[]
  tab: Tab
  onChange: (tab: Tab) => void
}

/** Names side by side, of which one is open; the strip scrolls sideways where it is too long. */
export function TabStrip<Tab extends string>({ tabs, tab, onChange }: TabStripProps<Tab>) {
  const strip = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab may stand out of sight
  useEffect(() => {
    const chosen = strip.current?.querySelector('[aria-selected="true"]')
    chosen?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [tab])

  const moveBy = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!step) return
    event.preventDefault()
    const at = tabs.findIndex(({ id }) => id === tab) + step
    const next = tabs[(at + tabs.length) % tabs.length]
    if (!next) return
    onChange(next.id)
    strip.current?.querySelector<HTMLElement>(`[data-tab="${next.id}"]`)?.focus()
  }

  return (
    <div ref={strip} role="tablist" className="m-tab-strip" onKeyDown={moveBy}>
      {tabs.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          role="tab"
          data-tab={id}
          aria-selected={id === tab}
          tabIndex={id === tab ? 0 : -1}
          className="m-tab"
          onClick={() => onChange(id)}
        >
          {label}
        </button>
      ))}
    </div>
  )
}
