import type { MobileClient } from '@/client/mobile-client'

/** False only when the server says that it runs no butlers. */
export async function isCloudButlerSupported(
  client: Pick<MobileClient, 'getCloudOrbelCatalog'>,
): Promise<boolean> {
  try {
    return (await client.getCloudOrbelCatalog()).capabilities.cloudButler.supported
  } catch {
    return true
  }
}
