import { useI18n } from '@/foundation/i18n/I18nProvider'
import { FIGURE_MOOD_LABELS, FIGURE_MOODS } from '@/orbels/faces/figure/figure-mood'
import {
  FIGURE_COLORS,
  FIGURE_PART_LABELS,
  type FigureParts,
  type FigureShape,
} from '@/orbels/faces/figure/figure-parts'
import { OrbelFigure } from '@/orbels/faces/figure/OrbelFigure'
import {
  COLOR_ROW_MAX,
  FIGURE_EDITOR_ROWS,
  PART_ROW_MAX,
} from '@/orbels/faces/figure-editor/editor-rows'
import { FigureOptionRow } from '@/orbels/faces/figure-editor/FigureOptionRow'
import { FigurePreview } from '@/orbels/faces/figure-editor/FigurePreview'
import '@/orbels/faces/figure-editor/figure-editor.css'

interface OrbelFigureEditorProps {
  figure: FigureParts
  onChange: (figure: FigureParts) => void
  onShuffle: () => void
}

/** Builds a figure part by part; every option is drawn on the figure as it is. */
export function OrbelFigureEditor({ figure, onChange, onShuffle }: OrbelFigureEditorProps) {
  const { t, locale } = useI18n()
  const language = locale.resolved
  const change = (part: keyof FigureParts) => (value: string) =>
    onChange({ ...figure, [part]: value })

  return (
    <div className="m-figure-editor">
      <div className="m-figure-stage">
        <FigurePreview figure={figure} />
        <ul className="m-figure-moods">
          {FIGURE_MOODS.map((mood) => (
            <li key={mood}>
              <OrbelFigure figure={figure} size={30} state={mood} />
              <span>{FIGURE_MOOD_LABELS[mood][language]}</span>
            </li>
          ))}
        </ul>
        <p className="m-field-hint">{t('orbels.figure.states_hint')}</p>
        <button type="button" className="m-button" onClick={onShuffle}>
          {t('orbels.figure.shuffle')}
        </button>
      </div>

      <div className="m-figure-parts">
        <FigureOptionRow
          label={t('orbels.figure.part.color')}
          options={FIGURE_COLORS.map(({ id, hex, label }) => ({
            value: id,
            name: label[language],
            face: <span className="m-figure-color" style={{ background: hex }} />,
          }))}
          value={figure.color}
          maxColumns={COLOR_ROW_MAX}
          onChange={change('color')}
        />
        {FIGURE_EDITOR_ROWS.map(({ part, label }) => (
          <FigureOptionRow
            key={part}
            label={t(label)}
            options={Object.entries(FIGURE_PART_LABELS[part]).map(([value, name]) => ({
              value,
              name: name[language],
              face: (
                <OrbelFigure
                  figure={{ ...figure, [part]: value as FigureShape }}
                  size={34}
                  yaw={0}
                />
              ),
            }))}
            value={figure[part]}
            maxColumns={PART_ROW_MAX}
            onChange={change(part)}
          />
        ))}
      </div>
    </div>
  )
}
