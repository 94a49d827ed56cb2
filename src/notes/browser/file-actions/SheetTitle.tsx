import type { ReactNode } from 'react'

interface SheetTitleProps {
  icon: ReactNode
  name: string
  path: string
}

/** Says what the actions of a sheet are for. */
export const SheetTitle = ({ icon, name, path }: SheetTitleProps) => (
  <span className="m-sheet-title">
    {icon}
    <span>
      <span className="m-sheet-name">{name}</span>
      {path !== name && <span className="m-sheet-path">{path}</span>}
    </span>
  </span>
)
