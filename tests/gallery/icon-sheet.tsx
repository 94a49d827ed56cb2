import type { ComponentType } from 'react'
import { BrandMark } from '@/foundation/widgets/BrandMark'
import * as icons from '@/foundation/widgets/icons'
import { Section } from '@/foundation/widgets/Section'

const ALL = Object.entries(icons).filter(([name]) => name.startsWith('Icon')) as [
  string,
  ComponentType<icons.IconProps>,
][]

const FILE_KINDS = ['note', 'text', 'pdf', 'image', 'video', 'audio', 'other'] as const

/** Each icon as the app shows it, and large enough to judge its drawing. */
export const Icons = () => (
  <Section title={`${ALL.length} icons`}>
    <div className="gallery-icons">
      {ALL.map(([name, Icon]) => (
        <div key={name} className="gallery-icon">
          <Icon size={44} />
          <Icon />
          {name.slice(4)}
        </div>
      ))}
      {FILE_KINDS.map((kind) => (
        <div key={kind} className="gallery-icon">
          <icons.IconFile kind={kind} size={44} />
          <icons.IconFile kind={kind} />
          {kind}
        </div>
      ))}
      <BrandMark className="gallery-mark" />
    </div>
  </Section>
)
