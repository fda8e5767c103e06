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
  document: string | undefined
  next: Asker | undefined
}

const NOBODY: Asker = { url: "", host: "", allowed: new Map() }

export const isDocument = (type: string): boolean => type === "main_frame" || type === "sub_frame"

/** Who asks in the frames of one page. Chromium doesn't say it. */
export const makeAskers = (present: Asker = NOBODY) => {
  const frames = new Map<number, AskingFrame>([[0, { present, document: undefined, next: undefined }]])
  const presentOf = (id: number, document?: string): Asker => {
    const frame = frames.get(id)
    if (frame && document !== undefined && document !== frame.document) {
      frame.present = frame.next ?? frame.present
      frame.next = undefined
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
    expect: ({ frameId }: RequestEvent, next: Asker): void => {
      const frame = frames.get(frameId)
      if (frame) frame.next = next
      else frames.set(frameId, { present: next, document: undefined, next })
    },
  }
}

export type Askers = ReturnType<typeof makeAskers>
