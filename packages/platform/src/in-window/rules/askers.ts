import { type RequestEvent, typeOf } from "./request-event.ts"

/** A document that asks for things. */
export interface Asker {
  readonly url: string
  readonly host: string
  /** By extension, the priority with which it lets everything pass that the document asks for. */
  readonly allowed: ReadonlyMap<string, number>
}

/** A frame goes on asking for its old document until the new one is there. */
interface AskingFrame {
  present: Asker
  /** None while the present one has asked for nothing. */
  document: string | undefined
  /** The one before, which may still send something. */
  left?: string | undefined
  next: Asker | undefined
  /** Whoever asks next is the present one, wherever that is on its way to. */
  isKnown?: boolean
}

const withoutHash = (url: string): string => url.replace(/#.*/s, "")

const NOBODY: Asker = { url: "", host: "", allowed: new Map() }

export const isDocument = (type: string): boolean => type === "main_frame" || type === "sub_frame"

/** Who asks in the frames of one page. Chromium doesn't say it. */
export const makeAskers = (present: Asker = NOBODY) => {
  const frames = new Map<number, AskingFrame>([[0, { present, document: undefined, next: undefined }]])
  const presentOf = (id: number, document?: string): Asker => {
    const frame = frames.get(id)
    if (frame && document !== undefined && document !== frame.document && document !== frame.left) {
      if (!frame.isKnown) {
        frame.present = frame.next ?? frame.present
        frame.next = undefined
      }
      frame.isKnown = false
      frame.document = document
    }
    return frame?.present ?? NOBODY
  }
  return {
    /** For a document, the one around its frame. */
    of: ({ frameId, parentFrameId, documentId, parentDocumentId, request }: RequestEvent): Asker => {
      const type = typeOf(request)
      if (type === "main_frame") return NOBODY
      // A frame that never loaded anything belongs to the document around it.
      if (type !== "sub_frame" && frames.has(frameId)) return presentOf(frameId, documentId)
      return frames.has(parentFrameId) ? presentOf(parentFrameId, parentDocumentId) : presentOf(0)
    },
    top: (): Asker => presentOf(0),
    /** The page shows the document with this address from now on. */
    arrive: (url: string): void => {
      const top = frames.get(0)
      // Its request may have gone before anybody watched.
      if (top && top.next === undefined) top.isKnown = top.document === undefined && url.startsWith("http")
      else if (top?.next && withoutHash(top.next.url) === withoutHash(url))
        frames.set(0, { present: top.next, document: undefined, left: top.document, next: undefined, isKnown: true })
    },
    expect: ({ frameId }: RequestEvent, next: Asker): void => {
      const frame = frames.get(frameId)
      if (frame) frame.next = next
      else frames.set(frameId, { present: next, document: undefined, next })
    },
  }
}

export type Askers = ReturnType<typeof makeAskers>
