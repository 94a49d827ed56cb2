/** The decisions of the sync, each a pure function of what is known about the files. */
export * from './sync-content-rules'
export * from './sync-cursor-rules'
export * from './sync-file-rules'
export * from './sync-path-rules'
