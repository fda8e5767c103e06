import { isConnectable } from "../content/connectable-pages.ts"
import type { World } from "../content/world.ts"
import type { LoadedExtension } from "../loaded-extension.ts"
import { isWorkerFile } from "../manifest/prepared-copy.ts"
import type { PartitionContext } from "../partition-context.ts"
import type { ApiFunctions, Caller } from "./api.ts"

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
      documentId: worlds.documentIdOf(frame),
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

  const otherFor = async ({ extension }: Caller, id: string, event: string): Promise<LoadedExtension> => {
    const other = all().find((one) => one.id === id || one.nativeId === id)
    if (other === undefined || !mayConnect(other, extension) || !(await other.hears(event)))
      throw new Error(NO_RECEIVER)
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
          (documentId ?? worlds.documentIdOf(frame)) === worlds.documentIdOf(frame),
      )
  }

  /** The first answer of all frames counts, and none is an answer too. */
  const askFrames = async (found: ReadonlyArray<World>, message: unknown, sender: object): Promise<unknown> => {
    const first = Promise.withResolvers<unknown>()
    const heard = await Promise.race([
      first.promise.then((value) => [{ value }]),
      Promise.all(
        found.map(async (world) => {
          const answer = await worlds.send(world, ["message", message, sender])
          if (answer && "value" in answer) first.resolve(answer.value)
          return answer
        }),
      ),
    ])
    if (heard.every((answer) => answer === undefined)) throw new Error(NO_RECEIVER)
    return heard.find((answer) => answer !== undefined && "value" in answer)?.value
  }

  const sendTo = (end: End, message: Parameters<LoadedExtension["send"]>[0]): Promise<unknown> =>
    "world" in end ? worlds.send(end.world, message) : end.extension.send(message).then((answer) => answer?.value)

  const end = (id: string, told: ReadonlyArray<End>) => {
    ports.delete(id)
    for (const one of told) if (!isGone(one)) void sendTo(one, ["close", id]).catch(() => {})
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

  const pass = async (
    caller: Caller,
    id: string,
    message: readonly ["post", string, unknown, boolean?] | readonly ["close", string],
  ) => {
    const port = ports.get(id)
    if (port === undefined) return
    const [from, to] = port.ends
    const isFrom = isSame(from, caller)
    if (!isFrom && !to.some((end) => isSame(end, caller))) return
    if (message[0] === "close") ports.delete(id)
    await port.opened.catch(() => {})
    const others = isFrom ? to : [from]
    const taken = await Promise.all(others.map((end) => sendTo(end, message)))
    if (message[0] === "close" || taken.includes(true)) return
    // A worker that was ended meanwhile, or a document that was left, has lost its end.
    ports.delete(id)
    throw new Error("The port is closed")
  }

  return {
    "runtime.sendMessage": async (caller, message: unknown, isByUser?: boolean) => {
      const { extension } = caller
      const isUser = caller.content?.user !== undefined
      if (!(await extension.hears(isUser ? "runtime.onUserScriptMessage" : "runtime.onMessage")))
        throw new Error(NO_RECEIVER)
      const sender = senderOf(caller)
      const sent = isUser
        ? (["userMessage", message, sender] as const)
        : (["message", message, sender, isByUser] as const)
      return (await extension.send(sent))?.value
    },
    "runtime.sendToOther": async (caller, id: string, message: unknown) => {
      const other = await otherFor(caller, id, "runtime.onMessageExternal")
      return (await other.send(["external", message, senderOf(caller)]))?.value
    },
    "runtime.connectToOther": async (caller, id: string, name: string, to: string) => {
      const other = await otherFor(caller, to, "runtime.onConnectExternal")
      const connect = async () => [await sendTo({ extension: other }, ["connectExternal", id, name, senderOf(caller)])]
      return open(id, connect, [{ extension: caller.extension }, [{ extension: other }]])
    },
    "runtime.sendFromPage": async (caller, message: unknown) => {
      const sender = pageSender(caller)
      if (!(await caller.extension.hears("runtime.onMessageExternal"))) throw new Error(NO_RECEIVER)
      return (await caller.extension.send(["external", message, sender]))?.value
    },
    "runtime.connectFromPage": (caller, id: string, name: string) => {
      const { extension } = caller
      const sender = pageSender(caller)
      const connect = async () =>
        (await extension.hears("runtime.onConnectExternal"))
          ? [await sendTo({ extension }, ["connectExternal", id, name, sender])]
          : []
      return open(id, connect, [endOf(caller), [{ extension }]])
    },
    "tabs.sendMessage": (caller, id: number, message: unknown, options?: Receiver | null) => {
      const found = worldsIn(caller.extension, id, options ?? {})
      return askFrames(found, message, senderOf(caller))
    },
    "runtime.connect": (caller, id: string, name: string) => {
      const { content, extension } = caller
      const isUser = content?.user !== undefined
      const connect = async () =>
        (await extension.hears(isUser ? "runtime.onUserScriptConnect" : "runtime.onConnect"))
          ? [await sendTo({ extension }, [isUser ? "userConnect" : "connect", id, name, senderOf(caller)])]
          : []
      return open(id, connect, [endOf(caller), [{ extension }]])
    },
    "tabs.connect": (caller, id: string, name: string, tab: number, receiver: Receiver) => {
      const { extension } = caller
      const to = worldsIn(extension, tab, receiver).map((world) => ({ world }))
      const connect = () => Promise.all(to.map((end) => sendTo(end, ["connect", id, name, senderOf(caller)])))
      return open(id, connect, [{ extension }, to], caller)
    },
    "ports.post": (caller, id: string, message: unknown, isByUser?: boolean) =>
      pass(caller, id, ["post", id, message, isByUser]),
    "ports.close": (caller, id: string) => pass(caller, id, ["close", id]),
  }
}
