/** Whether a Cache-Control text forbids keeping the answer. */
export function cacheControlForbidsStore(cacheControl: string | null | undefined): boolean {
  return /no-store|no-cache|(?:^|[,;\s])max-age\s*=\s*0(?:$|[,;\s])/i.test(cacheControl ?? '')
}
