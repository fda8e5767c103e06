import { pathToFileURL } from "node:url"
import { quarnPilots } from "@ferrune/protocol"
import { Context, Layer } from "effect"
import { isWebLink, linksIn } from "./pages/link-sites.ts"

const PILOT_SWITCH = "--ferrune-pilot="

/** Where the system hands over what the browser is to open. */
export interface LinkEvents {
  readonly onOpenUrl: (listener: (address: string) => void) => void
  readonly onOpenFile: (listener: (path: string) => void) => void
  /** With the arguments of a second start, which this instance answers. */
  readonly onSecondInstance: (listener: (args: ReadonlyArray<string>) => void) => void
}

export interface LinkInbox {
  /** Hands over what waits, and from then on each address as it comes. */
  readonly take: (handle: (address: string) => void) => void
}

const pilotsIn = (args: ReadonlyArray<string>) =>
  quarnPilots.filter(({ id }) => args.includes(`${PILOT_SWITCH}${id}`)).map(({ url }) => url)

/** Collects addresses from the first moment, long before there is anything to open them. */
export const listenForLinks = (args: ReadonlyArray<string>, events: LinkEvents): LinkInbox => {
  const waiting = [...linksIn(args), ...pilotsIn(args)]
  let deliver = (address: string): void => void waiting.push(address)

  events.onOpenUrl((address) => {
    if (isWebLink(address)) deliver(address)
  })
  events.onOpenFile((path) => deliver(pathToFileURL(path).href))
  events.onSecondInstance((others) => {
    for (const address of [...linksIn(others), ...pilotsIn(others)]) deliver(address)
  })

  return {
    take: (handle) => {
      deliver = handle
      waiting.splice(0).forEach(handle)
    },
  }
}

export class IncomingLinks extends Context.Service<IncomingLinks, LinkInbox>()("vesk/IncomingLinks") {
  static readonly layer = (inbox: LinkInbox): Layer.Layer<IncomingLinks> => Layer.succeed(IncomingLinks, inbox)
}
