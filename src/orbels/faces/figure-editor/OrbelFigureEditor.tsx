import { useI18n } from '@/foundation/i18n/I18nProvider'
import { FIGURE_MOOD_LABELS, FIGURE_MOODS } from '../figure/figure-mood'
import {
  FIGURE_COLORS,
  FIGURE_PART_LABELS,
  type FigureParts,
  type FigureShape,
} from '../figure/figure-parts'
import { OrbelFigure } from '../figure/OrbelFigure'
import { FigurePreview } from './FigurePreview'
import './figure-editor.css'
import { type CSSProperties, type ReactNode, useId } from 'react'
import type { TextKey } from '@/foundation/strings'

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

interface FigureOptionRowProps {
  label: string
  options: { value: string; name: string; face: ReactNode }[]
  value: string
  maxColumns: number
  onChange: (value: string) => void
}

/** One part of a figure: a single choice out of a few drawings. */
function FigureOptionRow({ label, options, value, maxColumns, onChange }: FigureOptionRowProps) {
  const id = useId()
  const columns = { '--m-columns': balancedColumns(options.length, maxColumns) } as CSSProperties
  return (
    <div role="radiogroup" aria-labelledby={id} className="m-figure-part">
      <p id={id} className="m-field-label">
        {label}
      </p>
      <div className="m-figure-options" style={columns}>
        {options.map((option) => (
          <label key={option.value} className="m-figure-option" title={option.name}>
            <input
              type="radio"
              name={id}
              aria-label={option.name}
              checked={option.value === value}
              onChange={() => onChange(option.value)}
            />
            {option.face}
          </label>
        ))}
      </div>
    </div>
  )
}

type LabelledPart = keyof typeof FIGURE_PART_LABELS

/** The parts that are chosen by their drawing; the colours stand above them. */
const FIGURE_EDITOR_ROWS: readonly { part: LabelledPart; label: TextKey }[] = [
  { part: 'shape', label: 'orbels.figure.part.shape' },
  { part: 'split', label: 'orbels.figure.part.split' },
  { part: 'eyes', label: 'orbels.figure.part.eyes' },
  { part: 'mouth', label: 'orbels.figure.part.mouth' },
  { part: 'accessory', label: 'orbels.figure.part.accessory' },
]

const COLOR_ROW_MAX = 8
const PART_ROW_MAX = 5

/** As few rows as hold at most `max` options each, with the options spread evenly over them. */
const balancedColumns = (count: number, max: number): number =>
  Math.ceil(count / Math.ceil(count / max))
