import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconExpand, IconGlobe, IconImage, IconPlay } from '@/foundation/widgets/icons'
import { ArtifactFrame } from '../artifact/ArtifactFrame'
import './delivery.css'

interface InlineArtifactPreviewProps {
  language: 'svg' | 'html'
  codeStr: string
  onOpenArtifact?: (artifact: { path: string; content: string }) => void
}

/** A page or drawing that stands in a reply as code. It runs once the user asks for it. */
export function InlineArtifactPreview({
  language,
  codeStr,
  onOpenArtifact,
}: InlineArtifactPreviewProps) {
  const { t } = useI18n()
  const [isLoaded, setLoaded] = useState(false)
  const load = () => setLoaded(true)
  return (
    <figure className="m-inline-artifact">
      <figcaption className="m-inline-artifact-header">
        {language === 'svg' ? <IconImage size={18} /> : <IconGlobe size={18} />}
        <span className="m-inline-artifact-title">
          {t('mobile.artifact.inline_preview', { kind: language.toUpperCase() })}
        </span>
        {!isLoaded && (
          <button type="button" className="m-button is-quiet is-small" onClick={load}>
            {t('mobile.artifact.load_preview')}
          </button>
        )}
        {onOpenArtifact && (
          <IconButton
            label={t('mobile.artifact.open_fullscreen')}
            title={t('mobile.artifact.open_fullscreen')}
            onClick={() => onOpenArtifact({ path: `component.${language}`, content: codeStr })}
          >
            <IconExpand size={18} />
          </IconButton>
        )}
      </figcaption>
      {isLoaded ? (
        <ArtifactFrame
          title={`inline-${language}`}
          kind="inline-artifact"
          label={`${language}:${codeStr.slice(0, 80)}`}
          content={codeStr}
        />
      ) : (
        <button type="button" className="m-inline-artifact-cover" onClick={load}>
          <IconPlay size={22} />
          {t('mobile.artifact.tap_to_load')}
        </button>
      )}
    </figure>
  )
}
