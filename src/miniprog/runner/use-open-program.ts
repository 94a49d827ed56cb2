/*
 * Ties the life of an OpenProgram to a component and feeds it from outside. One hook opens and
 * ends the program, another passes the state of the network on to it, and a third, independent of
 * both, tells a return to the app from a mere move of the focus out of a frame.
 */
import { useEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import type { NetworkReachabilityMonitor } from '@/foundation/network/reachability'
import { MINIPROG_SHOW_EVENT } from '../bridge/show-event'
import { useMiniprogServices } from '../miniprog-services'
import type { MiniprogHostKind } from '../service/records'
import { OpenProgram, type RunnerFacts } from './open-program'

interface UseOpenProgramOptions {
  pkg: string
  host: MiniprogHostKind
  compact: boolean
  facts: RunnerFacts
}

/** Opens the program with the component, and closes it with it. */
export function useOpenProgram({
  pkg,
  host,
  compact,
  facts,
}: UseOpenProgramOptions): OpenProgram | null {
  // Null until the effect has run, so the first render has no program yet.
  const [program, setProgram] = useState<OpenProgram | null>(null)
  const services = useMiniprogServices()
  const latestFacts = useLatest(facts)
  useEffect(() => {
    const opened = new OpenProgram(services, {
      pkg,
      host,
      compact,
      // Read through a getter, so that new facts reach the running program; as a dependency they
      // would end it and open another.
      facts: () => latestFacts.current,
    })
    setProgram(opened)
    opened.start()
    return () => opened.end()
  }, [services, pkg, host, compact, latestFacts])
  return program
}

/** Calls back whenever the user returns to the app, but not when they return from the frame to it. */
export function useReturnToApp(onReturn: () => void): void {
  const latest = useLatest(onReturn)
  const hasLeft = useRef(false)
  useEffect(() => {
    const stop = new AbortController()
    const listen = (target: EventTarget, name: string, listener: () => void) =>
      target.addEventListener(name, listener, stop)
    listen(document, MINIPROG_SHOW_EVENT, () => latest.current())
    listen(window, 'blur', () => {
      // When the focus moves into a frame, the window blurs too, but the frame is then the active
      // element, and that doesn't count as leaving.
      hasLeft.current = !(document.activeElement instanceof HTMLIFrameElement)
    })
    listen(window, 'focus', () => {
      if (hasLeft.current) latest.current()
      hasLeft.current = false
    })
    return () => stop.abort()
  }, [latest])
}

export function useNetworkOf(
  program: OpenProgram,
  monitor: NetworkReachabilityMonitor | undefined,
): void {
  // What subscribe returns becomes the cleanup of the effect; without a monitor there is neither.
  useEffect(() => monitor?.subscribe((state) => program.followNetwork(state)), [program, monitor])
}
