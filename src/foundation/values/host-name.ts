/** Where an address leads, in short; all of it where it names no host. */
export const hostNameOf = (address: string): string =>
  (URL.canParse(address) && new URL(address).hostname) || address
