/** As a `ref`: for what appears far from the button that asked for it. */
export const scrollIntoView = (element: Element | null) =>
  element?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
