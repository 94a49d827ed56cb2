import { clearMediaImageCache, getMediaImageCacheStats } from '@/api/media/media-image-cache'

export type ChatImageCacheMembers = typeof chatImageCacheMembers

/** The pictures of cloud chats that are kept for showing them offline. */
export const chatImageCacheMembers = {
  getChatMediaImageCacheStats: getMediaImageCacheStats,
  clearChatMediaImageCache: clearMediaImageCache,
}
