import { type CSSProperties, useState } from 'react'
import type { FigureMood, FigurePresence } from '../figure/figure-mood'
import { parseFigureId } from '../figure/figure-parts'
import { OrbelFigure } from '../figure/OrbelFigure'
import { QuestionMarkScene } from '../figure/QuestionMarkScene'
import { type AvatarPreset, resolveAvatarPreset } from './avatar-presets'
import { portraitImageUrl } from './portrait-pictures'
import './avatar.css'

interface OrbelAvatarMarkProps {
  avatar: AvatarPreset
  size?: number
  className?: string
  selected?: boolean
  /** A picture in place of the preset's own. */
  remoteImageUrl?: string | null
  /** Names the picture. A mark without one only decorates. */
  title?: string
  figureState?: FigureMood
  figureScene?: FigurePresence['scene']
  figureYaw?: number
  animated?: boolean
}

/** The round mark of an orbel: a figure, a picture, or a coloured disc with a letter. */
export function OrbelAvatarMark({
  avatar,
  size = 36,
  className,
  selected,
  remoteImageUrl,
  title,
  figureState,
  figureScene,
  figureYaw,
  animated,
}: OrbelAvatarMarkProps) {
  const [brokenUrl, setBrokenUrl] = useState('')
  const remoteUrl = remoteImageUrl?.trim()
  const remotePicture = remoteUrl === brokenUrl ? null : remoteUrl
  const figure = remotePicture ? null : parseFigureId(avatar.id)
  const picture = figure ? null : remotePicture || portraitImageUrl(avatar.id)

  const isNamed = Boolean(title && picture)
  const states = [figure && 'is-figure', selected && 'is-selected', className]
  const look = { '--orbel-avatar-size': `${size}px`, '--orbel-avatar-color': avatar.color }
  return (
    <span
      className={['orbel-avatar-mark', ...states].filter(Boolean).join(' ')}
      style={look as CSSProperties}
      {...(isNamed ? { role: 'img', 'aria-label': title, title } : { 'aria-hidden': true })}
    >
      {figure && (
        <OrbelFigure
          figure={figure}
          size={size}
          state={figureState}
          yaw={figureYaw}
          animated={animated}
        />
      )}
      {/* Not a part of the figure here: the mark cuts that to its circle. */}
      {figure && figureScene === 'question' && (
        <svg
          className="orbel-figure"
          viewBox="0 0 64 64"
          width={size}
          height={size}
          aria-hidden="true"
        >
          <QuestionMarkScene />
        </svg>
      )}
      {picture && (
        <img src={picture} alt="" draggable={false} onError={() => setBrokenUrl(picture)} />
      )}
      {!figure && !picture && avatar.glyph}
    </span>
  )
}

interface AvatarMarkByIdProps {
  avatarId: string
  size?: number
  className?: string
  presence?: FigurePresence
  imageUrl?: string | null
}

/** For lists that know no more of an orbel than the id of its avatar. */
export const AvatarMarkById = ({ avatarId, presence, imageUrl, ...look }: AvatarMarkByIdProps) => (
  <OrbelAvatarMark
    avatar={resolveAvatarPreset(avatarId)}
    remoteImageUrl={imageUrl}
    figureState={presence?.state}
    figureScene={presence?.scene}
    {...look}
  />
)
