import type { ReactNode } from 'react'
import { Section } from '@/foundation/widgets/Section'
import { BUILTIN_PORTRAITS } from '@/orbels/faces/avatar/avatar-presets'
import { groupLetterAvatarUrl } from '@/orbels/faces/avatar/group-letter-avatar'
import { AvatarMarkById } from '@/orbels/faces/avatar/OrbelAvatarMark'
import {
  FIGURE_MOOD_LABELS,
  FIGURE_MOODS,
  presenceFromChatState,
  RESTING_PRESENCE,
} from '@/orbels/faces/figure/figure-mood'
import {
  FIGURE_ACCESSORIES,
  FIGURE_COLORS,
  FIGURE_EYES,
  FIGURE_SHAPES,
  FIGURE_SPLITS,
  type FigureParts,
  formatFigureId,
} from '@/orbels/faces/figure/figure-parts'
import { OrbelFigure } from '@/orbels/faces/figure/OrbelFigure'
import { useTexts } from './language'

const PLAIN: FigureParts = {
  shape: 'circle',
  color: 'blue',
  split: 'none',
  eyes: 'dot',
  mouth: 'smile',
  accessory: 'none',
}

const colorAt = (at: number) => FIGURE_COLORS[at % FIGURE_COLORS.length]!.id

const Grid = ({ columns, children }: { columns: number; children: ReactNode }) => (
  <div className="gallery-grid" style={{ gridTemplateColumns: `repeat(${columns}, auto)` }}>
    {children}
  </div>
)

/** Every part, mood and turn of the figures, and the marks as lists show them. */
export function Figures() {
  const text = useTexts()
  const marks = [
    ...BUILTIN_PORTRAITS.map(({ id }) => id),
    'butler',
    formatFigureId({ ...PLAIN, shape: 'squircle', color: 'green', accessory: 'glasses' }),
    formatFigureId({ ...PLAIN, shape: 'fan', color: 'rose', accessory: 'crown' }),
  ]
  return (
    <>
      <Section title={text('Marks', '头像')}>
        <div className="gallery-padded">
          {[22, 28, 36, 40, 64].map((size) => (
            <div key={size} className="gallery-line">
              {marks.map((id) => (
                <AvatarMarkById key={id} avatarId={id} size={size} />
              ))}
            </div>
          ))}
          <div className="gallery-line">
            {[
              presenceFromChatState({ streaming: true, toolsRunning: true }),
              presenceFromChatState({ awaitingUser: true }),
              RESTING_PRESENCE,
            ].map((presence) => (
              <AvatarMarkById
                key={presence.state}
                avatarId={formatFigureId({ ...PLAIN, shape: 'arch', color: 'orange' })}
                size={40}
                presence={presence}
              />
            ))}
            {[['Ada'], ['王芳', '李雷'], ['A', 'B', 'C'], ['一', '二', '三', '四']].map((names) => (
              <img key={names.length} src={groupLetterAvatarUrl(names)} width={40} alt="" />
            ))}
          </div>
        </div>
      </Section>
      <Section title={text('Moods', '表情')}>
        <Grid columns={FIGURE_MOODS.length}>
          {FIGURE_EYES.flatMap((eyes, at) =>
            FIGURE_MOODS.map((state) => (
              <OrbelFigure
                key={eyes + state}
                figure={{ ...PLAIN, eyes, color: colorAt(at * 3 + 1) }}
                state={state}
              />
            )),
          )}
          {FIGURE_MOODS.map((mood) => (
            <small key={mood}>
              {text(FIGURE_MOOD_LABELS[mood].en, FIGURE_MOOD_LABELS[mood].zh)}
            </small>
          ))}
        </Grid>
      </Section>
      <Section title={text('Shapes and accessories', '轮廓与配饰')}>
        <Grid columns={FIGURE_ACCESSORIES.length}>
          {FIGURE_SHAPES.flatMap((shape, at) =>
            FIGURE_ACCESSORIES.map((accessory) => (
              <OrbelFigure
                key={shape + accessory}
                figure={{ ...PLAIN, shape, accessory, color: colorAt(at) }}
              />
            )),
          )}
        </Grid>
      </Section>
      <Section title={text('Splits', '拼色')}>
        <Grid columns={FIGURE_SPLITS.length}>
          {FIGURE_SHAPES.flatMap((shape, at) =>
            FIGURE_SPLITS.map((split) => (
              <OrbelFigure
                key={shape + split}
                figure={{ ...PLAIN, shape, split, color: colorAt(at + 3) }}
              />
            )),
          )}
        </Grid>
      </Section>
      <Section title={text('Turns', '转动')}>
        <Grid columns={7}>
          {(['headphones', 'glasses'] as const).flatMap((accessory) =>
            [-60, -35, -12, 0, 12, 35, 60].map((yaw) => (
              <OrbelFigure
                key={accessory + yaw}
                figure={{ ...PLAIN, accessory, split: 'half' }}
                yaw={yaw}
              />
            )),
          )}
        </Grid>
      </Section>
    </>
  )
}
