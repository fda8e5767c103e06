import type { OpenedDialog } from "../../shared/host-events.ts"
import { mayReachOut } from "../../shared/reach.ts"
import { expectCover, hasModal } from "../boxes/modal.ts"
import { isInFront, whenUncovered } from "../covering.ts"
import { emit, register } from "../registry.ts"
import type { ControlledFrame, NewWindow } from "./pages.ts"
import { frameOf } from "./shown-frames.ts"

/** What the events of a frame carry, each its part. The members aren't enumerable: each is read by its name. */
export interface FrameEvent extends Event {
  readonly window: NewWindow
  readonly targetUrl: string
  readonly windowOpenDisposition: string
  readonly initialWidth: number
  readonly initialHeight: number
  readonly dialog: { readonly ok: (text?: string) => void; readonly cancel: () => void }
  readonly messageType: OpenedDialog["kind"]
  readonly messageText: string
  readonly defaultPromptText: string
  readonly permission: string
  /** Of a page that wants the pointer. Where Chromium doesn't say, it has looked for a click itself. */
  readonly userGesture?: boolean
  readonly lastUnlockedBySelf?: boolean
  readonly request: { readonly url?: string; readonly allow: () => void; readonly deny: () => void }
  readonly origin: string
  readonly url: string
  readonly code: number
  readonly reason: string
  readonly isTopLevel: boolean
  readonly audible: boolean
}

/** What the interceptor of a frame's requests tells. */
export interface RequestEvent extends Event {
  readonly error: string
  readonly frameType: string
  readonly request: { readonly id: string; readonly url: string; readonly method: string; readonly type: string }
  readonly response: {
    readonly auth: {
      readonly isProxy: boolean
      readonly realm?: string
      readonly challenger: { readonly host: string; readonly port: number }
    }
  }
  readonly setCredentials: (given: Promise<object>, options: { readonly signal: AbortSignal }) => void
}

interface Question {
  readonly frame: string
  readonly answer: (answer: never) => void
  readonly isDialog?: boolean
}

/** What covers a page may be on its way out. */
const COVER_LEAVES_MS = 500
/** As Chromium counts it. */
const CLICK_LASTS_MS = 5_000

/** Frames whose documents asked too often: their dialogs end unseen. */
const silenced = new Set<string>()
const questions = new Map<number, Question>()
let lastId = 0

const unanswerable: Array<Event> = []

/**
 * False for what a page still asked when its frame was removed. Chromium ends the whole window over such a question once it is
 * answered or forgotten, and so it is kept.
 */
export const mayAnswer = (frame: ControlledFrame, event: Event): boolean => {
  if (frame.isConnected) return true
  event.preventDefault()
  unanswerable.push(event)
  return false
}

export const openDialog = (frame: string, event: FrameEvent): void => {
  if (silenced.has(frame)) return
  event.preventDefault()
  const id = ++lastId
  const { dialog } = event
  const answer = (text: string | undefined) => (text === undefined ? dialog.cancel() : dialog.ok(text))
  questions.set(id, { frame, answer, isDialog: true })
  const { messageType: kind, messageText: message, defaultPromptText: text, url } = event
  emit("pages.dialogOpened", { frame, id, kind, message, text, url })
  // An agent may have answered it by then.
  whenUncovered(frameOf(frame), () => questions.has(id) && emit("pages.dialogSeen", { frame, id }))
}

/** When a page last asked to fill the screen, for which Chromium took its click. */
const filledAt = new WeakMap<ControlledFrame, number>()

const isClicked = (
  element: ControlledFrame,
  { userGesture = true, lastUnlockedBySelf = false }: FrameEvent,
): boolean => {
  const hasSpentClick = performance.now() - (filledAt.get(element) ?? Number.NEGATIVE_INFINITY) < CLICK_LASTS_MS
  // A page that let go of the pointer may have it again.
  return userGesture || lastUnlockedBySelf || hasSpentClick || document.fullscreenElement === element
}

export const askPermission = (frame: string, event: FrameEvent): void => {
  event.preventDefault()
  const id = ++lastId
  const { permission, request } = event
  const element = frameOf(frame)
  if (permission === "fullscreen") filledAt.set(element, performance.now())
  const standing = { isClicked: isClicked(element, event) }
  const mayAsk = () => mayReachOut(permission, { ...standing, isInFront: !hasModal() && isInFront(element) })
  const isFree = mayAsk()
  // Until it is refused, the page fills the screen already.
  if (!isFree && hasModal()) expectCover()
  questions.set(id, { frame, answer: (allow: boolean) => (allow && mayAsk() ? request.allow() : request.deny()) })
  const url = event.url ?? request.url ?? event.origin
  const ask = () => (mayAsk() ? emit("pages.permission", { frame, id, permission, url }) : answerQuestion({ id }))
  if (isFree) ask()
  else setTimeout(ask, COVER_LEAVES_MS)
}

/** The page stays without its document until there is an answer; none shows what the server sends to strangers. */
export const askSignIn = (frame: string, event: RequestEvent): void => {
  const id = ++lastId
  const refusal = new AbortController()
  const credentials = Promise.withResolvers<object>()
  const answer = (given: object | undefined) => (given ? credentials.resolve(given) : refusal.abort())
  questions.set(id, { frame, answer })
  event.setCredentials(credentials.promise, { signal: refusal.signal })
  const { request, response } = event
  // Some ways of signing in, such as NTLM, name no realm.
  const { isProxy, realm = "", challenger } = response.auth
  const { id: requestId, url, method, type } = request
  const { host, port } = challenger
  emit("pages.signIn", {
    frame,
    id,
    url,
    isProxy,
    realm,
    host,
    port,
    requestId,
    method,
    type: type.replaceAll("-", "_"),
  })
}

/** Answers a dialog with its text, or a permission with a boolean; `answer` left out means no. */
const answerQuestion = ({ id, answer }: { id: number; answer?: unknown }): void => {
  const question = questions.get(id)
  questions.delete(id)
  question?.answer(answer as never)
}

/**
 * Before a page's frame goes: until an open dialog is answered, Chromium gives its process no input, and other pages may live
 * there.
 */
export const endDialogs = (frame: string | undefined): void => {
  for (const [id, question] of questions) if (question.isDialog && question.frame === frame) answerQuestion({ id })
}

/** Its next document may ask anew. */
export const hearAgain = (frame: string): void => void silenced.delete(frame)

export const forgetQuestions = (frame: string): void => {
  hearAgain(frame)
  for (const [id, question] of questions) if (question.frame === frame) questions.delete(id)
}

export const functions = register({
  "pages.answer": answerQuestion,
  "pages.silence": ({ frame }: { frame: string }) => silenced.add(frame) && undefined,
})
