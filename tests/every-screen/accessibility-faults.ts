import type { Page } from '@playwright/test'
import axe, { type AxeResults, type NodeResult, type RunOptions } from 'axe-core'

/** All that a theme can change. */
const COLOUR_RULES = ['color-contrast', 'link-in-text-block']

/** What keeps people from using a page who see badly, listen to it or type; also in its frames. */
export async function accessibilityFaults(page: Page, asksFor: 'all' | 'colours') {
  const results = await Promise.all(
    page.frames().map(async (frame) => {
      if (!(await frame.evaluate(() => 'axe' in window))) await frame.evaluate(axe.source)
      // Only the page itself is named and has a language to tell.
      const ofPage = { enabled: frame === page.mainFrame() }
      const which: RunOptions =
        asksFor === 'colours'
          ? { runOnly: COLOUR_RULES }
          : { rules: { 'document-title': ofPage, 'html-has-lang': ofPage } }
      return frame.evaluate(
        (options) => (window as unknown as { axe: typeof axe }).axe.run(document, options),
        { ...which, iframes: false, resultTypes: ['violations'] } satisfies RunOptions,
      )
    }),
  )
  return results.flatMap(seriousFaults)
}

const seriousFaults = ({ violations }: AxeResults) =>
  violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) =>
      nodes
        .filter((node) => !ACCEPTED[id]?.(node))
        .map(({ target, any, failureSummary }) => {
          return `${id}: ${target.join(' ')}: ${any[0]?.message ?? failureSummary}`
        }),
    )

const ACCEPTED: Record<string, (node: NodeResult) => boolean> = {
  // A row is named by its title; what else it shows describes it.
  'label-content-name-mismatch': ({ html }) => html.includes('aria-describedby'),
  // The focus goes into the cells, which are written in.
  'scrollable-region-focusable': ({ html }) => html.includes('cm-live-table-scroller'),
}
