/** The decisions of the sync, each a pure function of what is known about the files. */
export * from './content-rules'
export * from './cursor-rules'
export * from './file-rules'
export * from './path-rules'
