import { withoutFragment } from "../../shared/without-fragment.ts"
import type { FrameEvent } from "../pages/questions.ts"
import { frameOf as elementOf } from "../pages/shown-frames.ts"
import { type RequestEvent, typeOf } from "./request-event.ts"

/** A document that is on its way, or there. */
interface Arrival {
  readonly url: string
  readonly host: string
  /** By extension, the priority with which it lets everything pass that the document asks for. */
  readonly allowed: ReadonlyMap<string, number>
}

/** A document that asks for things. */
export interface Asker extends Arrival {
  /** The addresses of others that it may be as well. */
  readonly doubts: ReadonlyArray<string>
}

interface AskingFrame {
  /** Where it was last led to. */
  next: Arrival | undefined
  /** What has come since one of its documents was recognized, the newest last. */
  come: ReadonlyArray<Arrival>
  /** How much had been written into frames by then. */
  written: number
  /** How much had come unseen when one of its documents was recognized. */
  unseen: number
}

const MOST_DOCUMENTS = 2_000
/** Stands for any site at all. */
const ANYBODY = "https://any.invalid/"

const NOBODY: Asker = { url: "", host: "", allowed: new Map(), doubts: [] }

const arrivalAt = (url: string, allowed: Arrival["allowed"] = new Map()): Arrival => ({
  url,
  host: URL.parse(url)?.hostname ?? "",
  allowed,
})

const originIn = (url: string): string => URL.parse(url)?.origin ?? ""
const isSame = (one: Arrival, other: Arrival): boolean => originIn(one.url) === originIn(other.url)

export const isDocument = (type: string): boolean => type === "main_frame" || type === "sub_frame"

const withNew = (come: ReadonlyArray<Arrival>, one: Arrival): ReadonlyArray<Arrival> => [
  ...come.filter((each) => !isSame(each, one)),
  one,
]

/** The last is the likeliest. */
const oneOf = (all: ReadonlyArray<Arrival & Partial<Asker>>): Asker => {
  const { url, host, allowed } = all.at(-1) ?? NOBODY
  const others = all.flatMap((each) => [each.host === "" ? [] : each.url, each.doubts ?? []].flat())
  return { url, host, allowed, doubts: [...new Set(others)].filter((other) => originIn(other) !== originIn(url)) }
}

/**
 * Who asks in the frames of one page. Chromium says only that it is another document than before, and which addresses come into
 * the page, but not into which frame. One site must not pass for another, so whoever else it may be is told as well.
 */
export const makeAskers = (shown: string) => {
  const frames = new Map<number, AskingFrame>()
  let documents = new Map<string, Asker>()
  /** Those of the page before may still send something. */
  let left: ReadonlyMap<string, Asker> = new Map()
  let top = arrivalAt(shown)
  let hasCome = false
  /** What came without a request that was seen, as from a site's service worker: into whichever frame. */
  const unseen = new Map<string, Arrival & { readonly at: number }>()
  let lastUnseen = 0
  let written = 0

  const frameOf = (id: number): AskingFrame => {
    const frame = frames.get(id) ?? { next: undefined, come: id === 0 ? [top] : [], written, unseen: 0 }
    frames.set(id, frame)
    return frame
  }

  const everybody = (): ReadonlyArray<Arrival> => [
    ...documents.values(),
    ...frames.values().flatMap(({ come }) => come),
    top,
  ]

  const candidatesOf = (id: number, { next, come, ...before }: AskingFrame, around: Asker | undefined) => {
    if (id === 0 && come.length > 0) return come
    if (id === 0) return hasCome || next === undefined ? [top] : [top, next]
    const strangers = [...unseen.values().filter(({ at }) => at > before.unseen)]
    // What is written into a frame belongs to the document around it.
    const writers = around ? [around] : everybody()
    if (come.length === 0) return [...strangers, ...writers]
    return [...strangers, ...(written > before.written ? writers : []), ...come]
  }

  const knownAs = (id: string | undefined) => (id === undefined ? undefined : (documents.get(id) ?? left.get(id)))

  const documentOf = (frameId: number, id: string | undefined, around?: () => Asker | undefined): Asker => {
    const known = knownAs(id)
    if (known) return known
    const frame = frameOf(frameId)
    const asker = oneOf(candidatesOf(frameId, frame, around?.()))
    if (id === undefined) return asker
    documents.set(id, asker)
    if (documents.size > MOST_DOCUMENTS) documents.delete(documents.keys().next().value ?? "")
    Object.assign(frame, { come: [], written, unseen: lastUnseen })
    return asker
  }

  const arriveOnTop = (url: string): void => {
    const { next, come } = frameOf(0)
    const led = next && withoutFragment(next.url) === withoutFragment(url) ? next : undefined
    const one = led ?? arrivalAt(url)
    hasCome = true
    // The same document has another address now.
    if (!led && isSame(one, top)) {
      top = { ...top, url }
      return
    }
    top = one
    unseen.clear()
    left = documents
    documents = new Map()
    frames.clear()
    Object.assign(frameOf(0), { come: withNew(come, one) })
  }

  const arriveInFrame = (url: string): void => {
    const led = frames.values().filter(({ next }) => next && withoutFragment(next.url) === withoutFragment(url))
    let isSeen = false
    for (const frame of led) {
      isSeen = true
      Object.assign(frame, { come: withNew(frame.come, frame.next as Arrival), written })
    }
    if (!isSeen) unseen.set(originIn(url), { ...arrivalAt(url), at: ++lastUnseen })
  }

  return {
    /** For a document, the one around its frame. */
    of: (event: RequestEvent): Asker => {
      const { frameId, parentFrameId, documentId, parentDocumentId, documentLifecycle = "active" } = event
      const type = typeOf(event.request)
      if (type === "main_frame") return NOBODY
      // It never asked for anything until now, when it goes.
      if (documentLifecycle !== "active" && type !== "sub_frame" && !knownAs(documentId))
        return { ...top, doubts: [ANYBODY] }
      const around = () => (parentFrameId < 0 ? undefined : documentOf(parentFrameId, parentDocumentId))
      return type === "sub_frame" ? (around() ?? NOBODY) : documentOf(frameId, documentId, around)
    },
    top: (): Arrival => top,
    /** A document has come, into the page itself or into one of its frames, or got another address. */
    arrive: (url: string, isTopLevel: boolean): void => {
      if (isTopLevel) arriveOnTop(url)
      else if (url.startsWith("http")) arriveInFrame(url)
      else written++
    },
    /** A frame is led to where the request goes. Whoever doesn't know what will be allowed there leaves that as it is. */
    expect: ({ frameId, request: { url } }: RequestEvent, allowed?: Arrival["allowed"]): void => {
      const frame = frameOf(frameId)
      frame.next = arrivalAt(url, allowed ?? (frame.next?.url === url ? frame.next.allowed : undefined))
    },
  }
}

type Askers = ReturnType<typeof makeAskers>

const known = new Map<string, Askers>()

/** Those in the page that a frame of the window shows, from when anybody first wants to know. */
export const askersIn = (frame: string, url: string): Askers => {
  const askers = known.get(frame) ?? makeAskers(url)
  if (known.has(frame)) return askers
  known.set(frame, askers)
  const element = elementOf(frame)
  element.addEventListener("loadcommit", (event) => {
    const { url: come, isTopLevel } = event as FrameEvent
    askers.arrive(come, isTopLevel)
  })
  element.addEventListener("removed", () => known.delete(frame), { once: true })
  return askers
}
