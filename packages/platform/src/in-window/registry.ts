import type { HostEvents } from "../shared/host-events.ts"

type Call = (args: never) => unknown

declare global {
  var ferruneSend: ((text: string) => void) | undefined
  var ferruneCall: ((name: string, args: unknown) => unknown) | undefined
}

const functions = new Map<string, Call>()
let send: ((text: string) => void) | undefined

/** Offers functions to the main process, which calls them by name with one argument. `host-functions.ts` lists them. */
export const register = <Added extends Record<string, Call>>(added: Added): Added => {
  for (const [name, run] of Object.entries(added)) functions.set(name, run)
  return added
}

/** Tells the main process; events arrive in order. */
export const emit = <Name extends keyof HostEvents>(
  name: Name,
  ...payload: HostEvents[Name] extends null ? [] : [payload: HostEvents[Name]]
): void => send?.(JSON.stringify([name, ...payload]))

/**
 * Opens the document to the main process, which gave it `ferruneSend`. What connects them is taken out of the document
 * before any frame exists, so that nothing else in the window can use it.
 */
export const openDocument = (): void => {
  send = globalThis.ferruneSend
  delete globalThis.ferruneSend
  globalThis.ferruneCall = (name, args) => {
    const run = functions.get(name)
    if (run === undefined) throw new Error(`The host document has no function "${name}"`)
    return run(args as never)
  }
  emit("open")
}
