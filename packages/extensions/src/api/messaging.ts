import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { isWorkerFile } from "../extension/manifest/prepared-copy.ts"
import type { Part } from "../gate/part.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { Receiver } from "../gate/tab-handle.ts"
import type { Sent, Speaker } from "../shared/sent.ts"
import type { ApiFunctions, Caller } from "./api.ts"

/** What an extension listens to for each of those that speak to it. */
const EVENTS: Readonly<Record<Speaker, { readonly message: string; readonly connect: string }>> = {
  Own: { message: "runtime.onMessage", connect: "runtime.onConnect" },
  Stranger: { message: "runtime.onMessageExternal", connect: "runtime.onConnectExternal" },
  UserScript: { message: "runtime.onUserScriptMessage", connect: "runtime.onUserScriptConnect" },
}

const speakerOf = ({ content }: Caller): Speaker => (content?.isForUser ? "UserScript" : "Own")

const NO_RECEIVER = "Could not establish connection. Receiving end does not exist."

/** An end of a port: a document of a web page, or the extension itself. */
type End = { readonly part: Part } | { readonly extension: LoadedExtension }

interface PortRecord {
  readonly ends: readonly [from: End, to: ReadonlyArray<End>]
  /** What was posted before the other side had the port. */
  readonly opened: Promise<unknown>
  /** Whose worker has one of the ends, which goes when the worker rests. */
  worker?: LoadedExtension
}

const WORKERS_LOOKED_AT_MS = 5_000

const isSame = (end: End, { extension, content }: Caller): boolean =>
  "part" in end ? end.part === content : end.extension === extension && content === undefined

/** The worker runs from a file of ours. */
const placeOf = ({ origin, manifest }: LoadedExtension, url: string | undefined): string | undefined =>
  url && isWorkerFile(url) ? `${origin}/${manifest.background?.service_worker?.replace(/^\/+/, "")}` : url

const senderOf = ({ extension, url, content }: Caller): object =>
  content?.sender() ?? { id: extension.nativeId, url: placeOf(extension, url), origin: extension.origin }

/** A page that speaks for itself isn't the extension. */
const pageSender = ({ content }: Caller): object => {
  if (!content?.isConnectable()) throw new Error(NO_RECEIVER)
  return { ...content.sender(), id: undefined }
}

const endOf = ({ content }: Caller): End => {
  if (content === undefined) throw new Error(NO_RECEIVER)
  return { part: content }
}

/** The first answer of all counts, and none is an answer too. */
const askAll = async (parts: ReadonlyArray<Part>, message: unknown, sender: object): Promise<unknown> => {
  const first = Promise.withResolvers<unknown>()
  const heard = await Promise.race([
    first.promise.then((value) => [{ value }]),
    Promise.all(
      parts.map(async (part) => {
        const answer = await part.send({ _tag: "Message", from: "Own", message, sender })
        if (answer && "value" in answer) first.resolve(answer.value)
        return answer
      }),
    ),
  ])
  if (heard.every((answer) => answer === undefined)) throw new Error(NO_RECEIVER)
  return heard.find((answer) => answer !== undefined && "value" in answer)?.value
}

const sendTo = (end: End, message: Sent): Promise<unknown> =>
  "part" in end ? end.part.send(message) : end.extension.send(message).then((answer) => answer?.value)

/** Without a word about it every extension may, and no page. */
const mayConnect = ({ manifest }: LoadedExtension, from: LoadedExtension): boolean => {
  const { ids = [] } = manifest.externally_connectable ?? { ids: ["*"] }
  return ids.some((id) => id === "*" || id === from.id || id === from.nativeId)
}

export const messagingApi = ({ all, isAwake, whenLeft }: PartitionContext): ApiFunctions => {
  const ports = new Map<string, PortRecord>()
  let timer: NodeJS.Timeout | undefined

  /** The document is gone, or the extension as it was. */
  const isGone = (end: End): boolean => ("part" in end ? !end.part.isHere() : !all().includes(end.extension))

  const otherFor = ({ extension }: Caller, id: string): LoadedExtension => {
    const other = all().find((one) => one.id === id || one.nativeId === id)
    if (other === undefined || !mayConnect(other, extension)) throw new Error(NO_RECEIVER)
    return other
  }

  const end = (id: string, told: ReadonlyArray<End>) => {
    ports.delete(id)
    for (const one of told) if (!isGone(one)) void sendTo(one, { _tag: "Close", port: id }).catch(() => {})
  }

  /** A port ends with what is on one of its sides. */
  const endLeft = () => {
    for (const [id, { ends }] of ports) {
      const [from, to] = ends
      if (isGone(from)) end(id, to)
      else if (to.every(isGone)) end(id, [from])
    }
  }
  whenLeft(endLeft)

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
      if (isByUser) caller.content?.noteClaim()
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
      const tab = caller.tabs.find(id)
      const page = options?.frameId || options?.documentId ? undefined : tab?.ownPage()
      // No page hears its own messages.
      if (page !== undefined && id !== caller.tabs.own()?.id)
        return tell(caller.extension, { from: "Own", message, sender: senderOf(caller), page })
      return askAll(tab?.parts(options ?? {}) ?? [], message, senderOf(caller))
    },
    "tabs.connect": (caller, port: string, name: string, tab: number, receiver: Receiver) => {
      const to = (caller.tabs.find(tab)?.parts(receiver) ?? []).map((part) => ({ part }))
      const wanted = { _tag: "Connect", from: "Own", port, name, sender: senderOf(caller) } as const
      const { extension } = caller
      return open(port, () => Promise.all(to.map((end) => sendTo(end, wanted))), [{ extension }, to], caller)
    },
    "ports.post": (caller, port: string, message: unknown, isByUser?: boolean) => {
      if (isByUser) caller.content?.noteClaim()
      return pass(caller, { _tag: "Post", port, message })
    },
    "ports.close": (caller, port: string) => pass(caller, { _tag: "Close", port }),
  }
}
