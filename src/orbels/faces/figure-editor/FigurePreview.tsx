import { type PointerEvent, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { FIGURE_REST_YAW } from '../figure/figure-outline'
import type { FigureParts } from '../figure/figure-parts'
import { OrbelFigure } from '../figure/OrbelFigure'

const FIGURE_EDITOR_MAX_YAW = 35

/** The figure at large; it turns towards the pointer. Only it is drawn anew while it does. */
export function FigurePreview({ figure }: { figure: FigureParts }) {
  const { t } = useI18n()
  const [yaw, setYaw] = useState(FIGURE_REST_YAW)
  const rest = () => setYaw(FIGURE_REST_YAW)

  const turn = ({ clientX, currentTarget }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    const turned = Math.round(
      ((clientX - left) / Math.max(1, width) - 0.5) * 2 * FIGURE_EDITOR_MAX_YAW,
    )
    // A finger that began here may leave the area and still turn the figure.
    setYaw(Math.min(FIGURE_EDITOR_MAX_YAW, Math.max(-FIGURE_EDITOR_MAX_YAW, turned)))
  }

  return (
    <div
      className="m-figure-preview"
      onPointerMove={turn}
      onPointerLeave={rest}
      onPointerCancel={rest}
      onPointerUp={(event) => event.pointerType !== 'mouse' && rest()}
    >
      <OrbelFigure
        figure={figure}
        size={128}
        yaw={yaw}
        animated
        title={t('orbels.figure.preview')}
      />
    </div>
  )
}
