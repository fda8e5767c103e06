import { isConnectable } from "../content/connectable-pages.ts"
import type { World } from "../content/world.ts"
import type { LoadedExtension } from "../loaded-extension.ts"
import { isWorkerFile } from "../manifest/prepared-copy.ts"
import type { PartitionContext } from "../partition-context.ts"
import type { Sent, Speaker } from "../shared/sent.ts"
import type { ApiFunctions, Caller } from "./api.ts"

/** What an extension listens to for each of those that speak to it. */
const EVENTS: Readonly<Record<Speaker, { readonly message: string; readonly connect: string }>> = {
  Own: { message: "runtime.onMessage", connect: "runtime.onConnect" },
  Stranger: { message: "runtime.onMessageExternal", connect: "runtime.onConnectExternal" },
  UserScript: { message: "runtime.onUserScriptMessage", connect: "runtime.onUserScriptConnect" },
}

const speakerOf = ({ content }: Caller): Speaker => (content?.user === undefined ? "Own" : "UserScript")

const NO_RECEIVER = "Could not establish connection. Receiving end does not exist."

/** An end of a port: a document of a web page, or the extension itself. */
type End = { readonly world: World } | { readonly extension: LoadedExtension }

/** One of a page's documents. Without a word about it all are meant. */
interface Receiver {
  readonly frameId?: number | null
  readonly documentId?: string | null
}

interface PortRecord {
  readonly ends: readonly [from: End, to: ReadonlyArray<End>]
  /** What was posted before the other side had the port. */
  readonly opened: Promise<unknown>
  /** Whose worker has one of the ends, which goes when the worker rests. */
  worker?: LoadedExtension
}

const WORKERS_LOOKED_AT_MS = 5_000

/** The document is gone. */
const isGone = (end: End): boolean => "world" in end && (!end.world.isHere() || end.world.page.isDestroyed)

const isSame = (end: End, { extension, content }: Caller): boolean =>
  "world" in end ? end.world === content : end.extension === extension && content === undefined

/** Whether the user really led to what a part in a web page sends, Chromium is asked once that matters. */
const noteClaim = ({ content }: Caller): void => {
  if (content) content.claimedAt = performance.now()
}

/** The worker runs from a file of ours. */
const placeOf = ({ origin, manifest }: LoadedExtension, url: string | undefined): string | undefined =>
  url && isWorkerFile(url) ? `${origin}/${manifest.background?.service_worker?.replace(/^\/+/, "")}` : url

/** Without a word about it every extension may, and no page. */
const mayConnect = ({ manifest }: LoadedExtension, from: LoadedExtension): boolean => {
  const { ids = [] } = manifest.externally_connectable ?? { ids: ["*"] }
  return ids.some((id) => id === "*" || id === from.id || id === from.nativeId)
}

export const messagingApi = ({ tabs, worlds, all, isAwake }: PartitionContext): ApiFunctions => {
  const ports = new Map<string, PortRecord>()
  let timer: NodeJS.Timeout | undefined

  const senderOf = ({ extension, url, content }: Caller): object => {
    if (content === undefined) return { id: extension.nativeId, url: placeOf(extension, url), origin: extension.origin }
    const { page, frame, isOwnPage } = content
    const shown = isOwnPage ? worlds.addresses.forExtension(extension, frame.url) : frame.url
    return {
      id: extension.nativeId,
      url: shown,
      origin: isOwnPage ? extension.origin : URL.parse(shown)?.origin,
      frameId: worlds.frameIdOf(page, frame),
      documentId: frame.document.id,
      documentLifecycle: "active",
      tab: tabs.describe(tabs.ofPage(page), extension),
    }
  }

  /** A page that speaks for itself isn't the extension. */
  const pageSender = (caller: Caller): object => {
    const { content, extension } = caller
    if (content === undefined || !isConnectable(extension, content.frame.url)) throw new Error(NO_RECEIVER)
    return { ...senderOf(caller), id: undefined }
  }

  const endOf = ({ content }: Caller): End => {
    if (content === undefined) throw new Error(NO_RECEIVER)
    return { world: content }
  }

  const otherFor = ({ extension }: Caller, id: string): LoadedExtension => {
    const other = all().find((one) => one.id === id || one.nativeId === id)
    if (other === undefined || !mayConnect(other, extension)) throw new Error(NO_RECEIVER)
    return other
  }

  /** None in a tab that is gone, or sleeps. */
  const worldsIn = (
    extension: LoadedExtension,
    tab: number,
    { frameId, documentId }: Receiver,
  ): ReadonlyArray<World> => {
    const page = tabs.find(tab)?.page
    if (page === undefined) return []
    return worlds
      .of(extension, page)
      .filter(
        ({ frame }) =>
          (frameId ?? worlds.frameIdOf(page, frame)) === worlds.frameIdOf(page, frame) &&
          (documentId ?? frame.document.id) === frame.document.id,
      )
  }

  /** A document of the extension's that fills a tab. None hears what it sends itself. */
  const ownPageIn = ({ extension, url }: Caller, tab: number, { frameId, documentId }: Receiver) => {
    const page = tabs.find(tab)?.page
    const isMeant = !frameId && !documentId && page?.url !== url
    return isMeant && page?.url.startsWith(`${extension.origin}/`) ? page : undefined
  }

  /** The first answer of all frames counts, and none is an answer too. */
  const askFrames = async (found: ReadonlyArray<World>, message: unknown, sender: object): Promise<unknown> => {
    const first = Promise.withResolvers<unknown>()
    const heard = await Promise.race([
      first.promise.then((value) => [{ value }]),
      Promise.all(
        found.map(async (world) => {
          const answer = await worlds.send(world, { _tag: "Message", from: "Own", message, sender })
          if (answer && "value" in answer) first.resolve(answer.value)
          return answer
        }),
      ),
    ])
    if (heard.every((answer) => answer === undefined)) throw new Error(NO_RECEIVER)
    return heard.find((answer) => answer !== undefined && "value" in answer)?.value
  }

  const sendTo = (end: End, message: Sent): Promise<unknown> =>
    "world" in end ? worlds.send(end.world, message) : end.extension.send(message).then((answer) => answer?.value)

  const end = (id: string, told: ReadonlyArray<End>) => {
    ports.delete(id)
    for (const one of told) if (!isGone(one)) void sendTo(one, { _tag: "Close", port: id }).catch(() => {})
  }

  /** A port ends with the document on one of its sides. */
  const endLeft = () => {
    for (const [id, { ends }] of ports) {
      const [from, to] = ends
      if (isGone(from)) end(id, to)
      else if (to.every(isGone)) end(id, [from])
    }
  }
  worlds.onLeave = endLeft
  tabs.on("gone", endLeft)

  /** Or with the worker that has the other. */
  const endResting = async () => {
    const workers = new Set([...ports.values()].flatMap(({ worker }) => worker ?? []))
    if (workers.size === 0) {
      clearInterval(timer)
      timer = undefined
    }
    for (const worker of workers) {
      if (await isAwake(worker).catch(() => true)) continue
      const isOther = (one: End) => !("extension" in one && one.extension === worker)
      for (const [id, port] of ports) if (port.worker === worker) end(id, port.ends.flat().filter(isOther))
    }
  }

  /** What is posted at once already finds the port, and waits until the other side has it. */
  const open = async (
    id: string,
    connect: () => Promise<ReadonlyArray<unknown>>,
    ends: PortRecord["ends"],
    asker?: Caller,
  ): Promise<void> => {
    const opened = connect()
    const port: PortRecord = { ends, opened }
    ports.set(id, port)
    const taken: ReadonlyArray<unknown> = await opened.catch(() => [])
    const [from, [to]] = ends
    const inWorker = taken.includes("worker") ? to : isWorkerFile(asker?.url ?? "") ? from : undefined
    if (inWorker && "extension" in inWorker) {
      port.worker = inWorker.extension
      timer ??= setInterval(() => void endResting(), WORKERS_LOOKED_AT_MS).unref()
    }
    if (taken.some(Boolean)) return
    ports.delete(id)
    throw new Error(NO_RECEIVER)
  }

  const pass = async (caller: Caller, message: Extract<Sent, { _tag: "Post" | "Close" }>) => {
    const { port: id } = message
    const port = ports.get(id)
    if (port === undefined) return
    const [from, to] = port.ends
    const isFrom = isSame(from, caller)
    if (!isFrom && !to.some((end) => isSame(end, caller))) return
    if (message._tag === "Close") ports.delete(id)
    await port.opened.catch(() => {})
    const others = isFrom ? to : [from]
    const taken = await Promise.all(others.map((end) => sendTo(end, message)))
    if (message._tag === "Close" || taken.includes(true)) return
    // A worker that was ended meanwhile, or a document that was left, has lost its end.
    ports.delete(id)
    throw new Error("The port is closed")
  }

  const tell = async (extension: LoadedExtension, told: Omit<Extract<Sent, { _tag: "Message" }>, "_tag">) => {
    if (!(await extension.hears(EVENTS[told.from].message))) throw new Error(NO_RECEIVER)
    return (await extension.send({ _tag: "Message", ...told }))?.value
  }

  const connectTo = (
    extension: LoadedExtension,
    end: End,
    wanted: Omit<Extract<Sent, { _tag: "Connect" }>, "_tag">,
  ) => {
    const connect = async () =>
      (await extension.hears(EVENTS[wanted.from].connect))
        ? [await sendTo({ extension }, { _tag: "Connect", ...wanted })]
        : []
    return open(wanted.port, connect, [end, [{ extension }]])
  }

  return {
    "runtime.sendMessage": (caller, message: unknown, isByUser?: boolean) => {
      if (isByUser) noteClaim(caller)
      return tell(caller.extension, { from: speakerOf(caller), message, sender: senderOf(caller) })
    },
    "runtime.sendToOther": (caller, id: string, message: unknown) =>
      tell(otherFor(caller, id), { from: "Stranger", message, sender: senderOf(caller) }),
    "runtime.sendFromPage": (caller, message: unknown) =>
      tell(caller.extension, { from: "Stranger", message, sender: pageSender(caller) }),
    "runtime.connect": (caller, port: string, name: string) =>
      connectTo(caller.extension, endOf(caller), { from: speakerOf(caller), port, name, sender: senderOf(caller) }),
    "runtime.connectToOther": (caller, port: string, name: string, to: string) => {
      const wanted = { from: "Stranger", port, name, sender: senderOf(caller) } as const
      return connectTo(otherFor(caller, to), { extension: caller.extension }, wanted)
    },
    "runtime.connectFromPage": (caller, port: string, name: string) =>
      connectTo(caller.extension, endOf(caller), { from: "Stranger", port, name, sender: pageSender(caller) }),
    "tabs.sendMessage": (caller, id: number, message: unknown, options?: Receiver | null) => {
      const page = ownPageIn(caller, id, options ?? {})
      if (page) return tell(caller.extension, { from: "Own", message, sender: senderOf(caller), page: page.id })
      const found = worldsIn(caller.extension, id, options ?? {})
      return askFrames(found, message, senderOf(caller))
    },
    "tabs.connect": (caller, port: string, name: string, tab: number, receiver: Receiver) => {
      const { extension } = caller
      const to = worldsIn(extension, tab, receiver).map((world) => ({ world }))
      const wanted = { _tag: "Connect", from: "Own", port, name, sender: senderOf(caller) } as const
      return open(port, () => Promise.all(to.map((end) => sendTo(end, wanted))), [{ extension }, to], caller)
    },
    "ports.post": (caller, port: string, message: unknown, isByUser?: boolean) => {
      if (isByUser) noteClaim(caller)
      return pass(caller, { _tag: "Post", port, message })
    },
    "ports.close": (caller, port: string) => pass(caller, { _tag: "Close", port }),
  }
}
