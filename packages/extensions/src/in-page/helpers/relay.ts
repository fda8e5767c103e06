import { ONLY_BY_USER } from "../../shared/only-by-user.ts"
import { makeLine } from "../line.ts"
import { textToSend } from "../message-size.ts"

/** Runs in the page of our helper extension, between all other extensions and the main process. */

interface Sender {
  readonly id: string
  readonly url?: string
  readonly frameId?: number
  readonly documentId?: string
}
type Respond = (answer: unknown) => void

interface Runtime {
  readonly onMessageExternal: {
    readonly addListener: (listener: (message: unknown, sender: Sender, respond: Respond) => boolean) => void
  }
  readonly sendMessage: (id: string, message: unknown) => Promise<unknown>
}

const { runtime } = (globalThis as unknown as { chrome: { runtime: Runtime } }).chrome
const tell = (globalThis as unknown as { ferruneExtensions: (text: string) => void }).ferruneExtensions
const answers = new Map<number, Respond>()

interface Ask {
  readonly text: string
  /** When the user's click or key that led to it is too long ago. */
  readonly isByUserUntil: number
}

const lines = new Map<string, (ask: Ask) => boolean>()
let lastId = 0

/** The user may have turned to another page once a call has waited longer, and never meant that one. */
const MAY_WAIT_MS = 200

const passOn = (asks: ReadonlyArray<Ask>): void => {
  const now = performance.now()
  tell(`[${asks.map(({ text, isByUserUntil }) => `[${now < isByUserUntil},${text}]`).join()}]`)
}

/** What only the user may lead to doesn't wait for all else that the extension asks. */
const lineOf = (extension: string, name: unknown): ((ask: Ask) => boolean) => {
  const key = ONLY_BY_USER.has(String(name)) ? `${extension} by user` : extension
  const line = lines.get(key) ?? makeLine(passOn)
  lines.set(key, line)
  return line
}

/**
 * With each message that the user's click or key led to, Chromium lets this page act for the user as well, for five seconds. Who
 * hands that on has it no longer: so it counts for the one message.
 */
const isByUser = (): boolean => {
  try {
    postMessage(undefined, { targetOrigin: origin, delegate: "fullscreen" } as WindowPostMessageOptions)
    return true
  } catch {
    return false
  }
}

runtime.onMessageExternal.addListener((message, sender, respond) => {
  const { id: extension, url, frameId, documentId } = sender
  const from = { id: extension, url, frameId, documentId }
  const isByUserUntil = isByUser() ? performance.now() + MAY_WAIT_MS : 0
  if (!Array.isArray(message)) return false
  const id = ++lastId
  answers.set(id, respond)
  try {
    if (lineOf(extension, message[0])({ text: textToSend([id, from, ...message]), isByUserUntil })) return true
    respond({ error: "There are too many calls" })
  } catch (cause) {
    respond({ error: (cause as Error).message })
  }
  answers.delete(id)
  return false
})

Object.assign(globalThis, {
  ferruneAnswer: (id: number, answer: unknown) => {
    answers.get(id)?.(answer)
    answers.delete(id)
  },
  /** Wakes the extension's worker. Nothing when none of its listeners answers. */
  ferruneSend: async (id: string, message: unknown) => {
    const answer = await runtime.sendMessage(id, message).catch(() => undefined)
    try {
      textToSend(answer)
      return answer
    } catch (cause) {
      return { error: (cause as Error).message }
    }
  },
})
