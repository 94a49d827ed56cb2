type Typesetter = typeof import('katex').default

/** The typesetter is large, so it is loaded with the first formula. */
let typesetter: Typesetter | null = null

async function loadTypesetter(): Promise<void> {
  const [{ default: katex }] = await Promise.all([
    import('katex'),
    import('katex/dist/katex.min.css'),
  ])
  typesetter = katex
}

/** Draws the formula into the element, at once or when that can be done; until then as written. */
export function typeset(
  tex: string,
  displayMode: boolean,
  element: HTMLElement,
  onDrawn: () => void,
): void {
  if (typesetter) {
    draw(typesetter, tex, displayMode, element)
    return
  }
  element.textContent = tex
  loadTypesetter().then(
    () => {
      if (typesetter) draw(typesetter, tex, displayMode, element)
      onDrawn()
    },
    (error) => console.warn('[VaultEditor] formulas cannot be typeset:', error),
  )
}

function draw(katex: Typesetter, tex: string, displayMode: boolean, element: HTMLElement): void {
  try {
    const errorColor = 'var(--m-text-danger)'
    katex.render(tex || ' ', element, {
      displayMode,
      throwOnError: false,
      strict: false,
      errorColor,
    })
  } catch {
    element.textContent = tex
  }
}
