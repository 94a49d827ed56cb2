export type PlayerPhase = 'joining' | 'waiting' | 'playing' | 'error'

export interface LiveViewStats {
  width?: number
  height?: number
  fps?: number
  kbps?: number
  rttMs?: number
}

export interface PlayerCallbacks {
  onState: (phase: PlayerPhase, detail?: string) => void
  onStats?: (stats: LiveViewStats) => void
}

export interface LiveViewPlayer {
  stop(): Promise<void>
}
