import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { OwnDocument } from "../gate/own-document.ts"
import type { Part } from "../gate/part.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import type { Receiver } from "../gate/tab-handle.ts"
import type { Sent, Speaker } from "../shared/sent.ts"
import { isWorkerFile, ownAddress } from "../shared/worker-file.ts"
import type { ApiFunctions, Caller } from "./api.ts"

/** What an extension listens to for each of those that speak to it. */
const EVENTS: Readonly<Record<Speaker, { readonly message: string; readonly connect: string }>> = {
  Own: { message: "runtime.onMessage", connect: "runtime.onConnect" },
  Stranger: { message: "runtime.onMessageExternal", connect: "runtime.onConnectExternal" },
  UserScript: { message: "runtime.onUserScriptMessage", connect: "runtime.onUserScriptConnect" },
}

const speakerOf = ({ content }: Caller): Speaker => (content?.isForUser ? "UserScript" : "Own")

const NO_RECEIVER = "Could not establish connection. Receiving end does not exist."

/** An end of a port: a document of a web page, or the extension itself, maybe with the one document of its own that asked. */
type End =
  { readonly part: Part } | { readonly extension: LoadedExtension; readonly document?: OwnDocument | undefined }

interface PortRecord {
  readonly ends: readonly [from: End, to: ReadonlyArray<End>]
  /** What was posted before the other side had the port. */
  readonly opened: Promise<unknown>
  /** The end that a worker has, which goes when the worker rests. */
  worker?: Extract<End, { readonly extension: LoadedExtension }>
}

/** Both ends may be in one extension: the one that was asked knows the port by another name. */
const ASKED = " asked"

const WORKERS_LOOKED_AT_MS = 5_000

const isSame = (end: End, { extension, content, document }: Caller): boolean =>
  "part" in end
    ? end.part === content
    : end.extension === extension &&
      content === undefined &&
      (end.document === undefined || end.document.name === document?.name)

const senderOf = ({ extension, url = "", content, document }: Caller): object =>
  content?.sender() ?? {
    id: extension.nativeId,
    url: ownAddress(url, extension.manifest),
    origin: extension.origin,
    ...document?.sender(),
  }

/** A page that speaks for itself isn't the extension. */
const pageSender = ({ content }: Caller): object => {
  if (!content?.isConnectable()) throw new Error(NO_RECEIVER)
  return { ...content.sender(), id: undefined }
}

/** What the extension does then is in answer to the user. A part in a web page only claims that. */
const noteUser = ({ extension, content, document, isByUser }: Caller, isClaimed: boolean | undefined): void => {
  if (isClaimed) content?.noteClaim()
  if (document && isByUser) extension.actForUser()
}

const endOf = ({ extension, content, document }: Caller): End => (content ? { part: content } : { extension, document })

type Answer = { readonly value?: unknown } | undefined

/** Settles with the first that has a value, else with one that only listened. Nothing when nobody did. */
const firstOf = async (asked: ReadonlyArray<Promise<Answer>>): Promise<Answer> => {
  const first = Promise.withResolvers<Answer>()
  const all = asked.map(async (one) => {
    const answer = await one
    if (answer && "value" in answer) first.resolve(answer)
    return answer
  })
  const last = Promise.all(all).then((answers) => answers.find((answer) => answer !== undefined))
  return Promise.race([first.promise, last])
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
  const isGone = (end: End): boolean =>
    "part" in end ? !end.part.isHere() : !all().includes(end.extension) || end.document?.isHere() === false

  const otherFor = ({ extension }: Caller, id: string): LoadedExtension => {
    const other = all().find((one) => one.id === id || one.nativeId === id)
    if (other === undefined || !mayConnect(other, extension)) throw new Error(NO_RECEIVER)
    return other
  }

  const end = (id: string, { ends: [from, to], worker }: PortRecord, isResting = false) => {
    ports.delete(id)
    for (const one of [from, ...to])
      if (!isGone(one) && !(isResting && one === worker))
        void sendTo(one, { _tag: "Close", port: one === from ? id : id + ASKED }).catch(() => {})
  }

  /** A port ends with what is on one of its sides. */
  const endLeft = () => {
    for (const [id, port] of ports) {
      const [from, to] = port.ends
      if (isGone(from) || to.every(isGone)) end(id, port)
    }
  }
  whenLeft(endLeft)

  /** Or with the worker that has the other. */
  const endResting = async () => {
    const workers = new Set([...ports.values()].flatMap(({ worker }) => worker?.extension ?? []))
    if (workers.size === 0) {
      clearInterval(timer)
      timer = undefined
    }
    for (const extension of workers) {
      if (await isAwake(extension).catch(() => true)) continue
      for (const [id, port] of ports) if (port.worker?.extension === extension) end(id, port, true)
    }
  }

  /** What is posted at once already finds the port, and waits until the other side has it. */
  const open = async (
    id: string,
    connect: () => Promise<ReadonlyArray<unknown>>,
    ends: PortRecord["ends"],
    asker?: Caller,
  ): Promise<void> => {
    // Who connects chooses the name, and could take over a port of others.
    if (ports.has(id)) throw new Error(NO_RECEIVER)
    const opened = connect()
    const port: PortRecord = { ends, opened }
    ports.set(id, port)
    const taken: ReadonlyArray<unknown> = await opened.catch(() => [])
    const [from, [to]] = ends
    const inWorker = taken.includes("worker") ? to : isWorkerFile(asker?.url ?? "") ? from : undefined
    if (inWorker && "extension" in inWorker) {
      port.worker = inWorker
      timer ??= setInterval(() => void endResting(), WORKERS_LOOKED_AT_MS).unref()
    }
    if (taken.some(Boolean)) return
    ports.delete(id)
    throw new Error(NO_RECEIVER)
  }

  const pass = async (caller: Caller, message: Extract<Sent, { _tag: "Post" | "Close" }>) => {
    const isFrom = !message.port.endsWith(ASKED)
    const id = isFrom ? message.port : message.port.slice(0, -ASKED.length)
    const port = ports.get(id)
    if (port === undefined) return
    const [from, to] = port.ends
    const [own, others] = isFrom ? [[from], to] : [to, [from]]
    if (!own.some((end) => isSame(end, caller))) return
    if (message._tag === "Close") ports.delete(id)
    await port.opened.catch(() => {})
    const there = { ...message, port: isFrom ? id + ASKED : id }
    const taken = await Promise.all(others.map((end) => sendTo(end, there)))
    if (message._tag === "Close" || taken.includes(true)) return
    // A worker that was ended meanwhile, or a document that was left, has lost its end.
    ports.delete(id)
    throw new Error("The port is closed")
  }

  /** Its pages in frames of web pages hear what its own contexts do. */
  const framedIn = ({ extension, content, tabs }: Caller, to: LoadedExtension, event: string): ReadonlyArray<Part> =>
    to === extension ? tabs.parts().filter((part) => part.isOwnPage && part !== content && part.hears(event)) : []

  const tell = async (
    caller: Caller,
    extension: LoadedExtension,
    told: Omit<Extract<Sent, { _tag: "Message" }>, "_tag">,
  ) => {
    const event = EVENTS[told.from].message
    const framed = told.page === undefined ? framedIn(caller, extension, event) : []
    const isHeard = await extension.hears(event)
    if (!isHeard && framed.length === 0) throw new Error(NO_RECEIVER)
    const message: Sent = { _tag: "Message", ...told, except: caller.document?.name }
    const asked = framed.map((part) => part.send(message))
    return (await firstOf(isHeard ? [extension.send(message), ...asked] : asked))?.value
  }

  const connectTo = (
    caller: Caller,
    extension: LoadedExtension,
    wanted: Omit<Extract<Sent, { _tag: "Connect" }>, "_tag">,
  ) => {
    const event = EVENTS[wanted.from].connect
    const to = [{ extension }, ...framedIn(caller, extension, event).map((part) => ({ part }))]
    const told: Sent = { _tag: "Connect", ...wanted, port: wanted.port + ASKED, except: caller.document?.name }
    const connect = async () => {
      const isHeard = await extension.hears(event)
      return Promise.all(to.map((end) => ("part" in end || isHeard ? sendTo(end, told) : undefined)))
    }
    return open(wanted.port, connect, [endOf(caller), to], caller)
  }

  return {
    "runtime.sendMessage": (caller, message: unknown, isByUser?: boolean) => {
      noteUser(caller, isByUser)
      return tell(caller, caller.extension, { from: speakerOf(caller), message, sender: senderOf(caller) })
    },
    "runtime.sendToFrames": async (caller, message: unknown) => {
      const told = { _tag: "Message", from: "Own", message, sender: senderOf(caller) } as const
      const answer = await firstOf(
        framedIn(caller, caller.extension, EVENTS.Own.message).map((part) => part.send(told)),
      )
      if (answer === undefined) throw new Error(NO_RECEIVER)
      return answer.value
    },
    "runtime.sendToOther": (caller, id: string, message: unknown) =>
      tell(caller, otherFor(caller, id), { from: "Stranger", message, sender: senderOf(caller) }),
    "runtime.sendFromPage": (caller, message: unknown) =>
      tell(caller, caller.extension, { from: "Stranger", message, sender: pageSender(caller) }),
    "runtime.connect": (caller, port: string, name: string) =>
      connectTo(caller, caller.extension, { from: speakerOf(caller), port, name, sender: senderOf(caller) }),
    "runtime.connectToOther": (caller, port: string, name: string, to: string) =>
      connectTo(caller, otherFor(caller, to), { from: "Stranger", port, name, sender: senderOf(caller) }),
    "runtime.connectFromPage": (caller, port: string, name: string) =>
      connectTo(caller, caller.extension, { from: "Stranger", port, name, sender: pageSender(caller) }),
    "tabs.sendMessage": async (caller, id: number, message: unknown, options?: Receiver | null) => {
      const tab = caller.tabs.find(id)
      const page = options?.frameId || options?.documentId ? undefined : tab?.ownPage()
      const told = { from: "Own", message, sender: senderOf(caller) } as const
      // No page hears its own messages.
      if (page !== undefined && id !== caller.tabs.own()?.id) return tell(caller, caller.extension, { ...told, page })
      const parts = (tab?.parts(options ?? {}) ?? []).filter((part) => part !== caller.content)
      const answer = await firstOf(parts.map((part) => part.send({ _tag: "Message", ...told })))
      if (answer === undefined) throw new Error(NO_RECEIVER)
      return answer.value
    },
    "tabs.connect": (caller, port: string, name: string, tab: number, receiver: Receiver) => {
      const parts = (caller.tabs.find(tab)?.parts(receiver) ?? []).filter((part) => part !== caller.content)
      const to = parts.map((part) => ({ part }))
      const wanted = { _tag: "Connect", from: "Own", port: port + ASKED, name, sender: senderOf(caller) } as const
      return open(port, () => Promise.all(to.map((end) => sendTo(end, wanted))), [endOf(caller), to], caller)
    },
    "ports.post": (caller, port: string, message: unknown, isByUser?: boolean) => {
      noteUser(caller, isByUser)
      return pass(caller, { _tag: "Post", port, message })
    },
    "ports.close": (caller, port: string) => pass(caller, { _tag: "Close", port }),
  }
}
