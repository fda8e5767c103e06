import { statSync } from "node:fs"
import { resolve } from "node:path"
import { fileURLToPath, pathToFileURL } from "node:url"
import type { Launch } from "@ferrune/platform"
import { quarnPilots } from "@ferrune/protocol"
import { Context, Layer } from "effect"
import { isWebLink } from "../../process/web-link.ts"

const PILOT_SWITCH = "--ferrune-pilot="

interface LinkInbox {
  /** Hands over what waits, and from then on each address as it comes. */
  readonly take: (handle: (address: string) => void) => void
}

/** The web links among command-line arguments. */
export const linksIn = (args: ReadonlyArray<string>): ReadonlyArray<string> =>
  args.filter((arg) => !arg.startsWith("-") && isWebLink(arg))

const pilotsIn = (args: ReadonlyArray<string>) =>
  quarnPilots.filter(({ id }) => args.includes(`${PILOT_SWITCH}${id}`)).map(({ url }) => url)

const fileOf = (arg: string, folder: string): ReadonlyArray<string> => {
  try {
    const path = /^file:\/\//i.test(arg) ? fileURLToPath(arg) : resolve(folder, arg)
    return statSync(path).isFile() ? [pathToFileURL(path).href] : []
  } catch {
    // It names no file on this machine, or is far too long for one.
    return []
  }
}

/** The files that the user opened with the browser: the system names them by path or address. */
const filesIn = ({ arguments: args, folder }: Launch) =>
  args.filter((arg) => !arg.startsWith("-")).flatMap((arg) => fileOf(arg, folder))

/** What a start is to open. */
export const addressesOf = (launch: Launch): ReadonlyArray<string> => [
  ...linksIn(launch.arguments),
  ...filesIn(launch),
  ...pilotsIn(launch.arguments),
]

/** Collects what this start and every later one are to open, long before there is anything to open it. */
export const listenForLinks = (first: Launch, onLaunch: (listener: (launch: Launch) => void) => void): LinkInbox => {
  const waiting = [...addressesOf(first)]
  let deliver = (address: string): void => void waiting.push(address)
  onLaunch((launch) => {
    for (const address of addressesOf(launch)) deliver(address)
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
