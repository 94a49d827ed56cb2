/** Stands in for a module whose members are named but not written yet; calling one says so. */
export function notBuilt<Members>(...names: (keyof Members & string)[]): Members {
  const members = names.map((name) => [
    name,
    () => {
      throw new Error(`${name} is not built`)
    },
  ])
  return Object.fromEntries(members)
}
