import { SHOWN } from "../../shared/outside-address.ts"
import { ownGlobal } from "../../shared/own-global.ts"
import type { PageQuestion } from "../../shared/page-questions.ts"
import type {} from "../driver/driver.ts"

declare global {
  /** It opens once in a window, while our scripts run anew when the page rewrites its document. */
  var ferrunePort: EventTarget | undefined
  /** What each document asks at its start, for one that takes over the window of a blank one and so has no start of its own. */
  var ferruneFirstQuestions: Map<string, PageQuestion> | undefined
}

declare const HANDSHAKE: string

/** Runs in our own world of a document, before the port of the page's world opens. */
export const relayQuestions = (): void => {
  let port = ownGlobal("ferrunePort")
  const first = ownGlobal("ferruneFirstQuestions") ?? new Map<string, PageQuestion>()
  globalThis.ferruneFirstQuestions = first
  const send = (question: PageQuestion) =>
    ferrune.send("ask", { ...question, isClicked: navigator.userActivation.isActive })
  for (const question of first.values()) send(question)
  const tell = ({ id, answer }: { id: string; answer: string }) =>
    port?.dispatchEvent(new CustomEvent(id, { detail: answer }))

  /** What the pages around it leave to the document. Here the page can't change what is read. */
  const mayAsk = ({ subject, details }: PageQuestion): boolean => {
    const { featurePolicy } = document as { featurePolicy?: { allowsFeature: (name: string) => boolean } }
    const allows = (feature: string) => featurePolicy?.allowsFeature(feature) ?? true
    switch (subject) {
      case "screen":
        return allows("display-capture")
      case "float":
        return allows("picture-in-picture")
      case "location":
        return isSecureContext && allows("geolocation")
      case "media":
        return (!details.video || allows("camera")) && (!details.audio || allows("microphone"))
      default:
        return true
    }
  }
  const relay = (question: PageQuestion) => {
    const { id, subject, details } = question
    if (subject === "mediaAction" || (subject === "check" && details === "notifications")) first.set(subject, question)
    // Whoever asks isn't ready for an answer before the question has been put.
    if (!mayAsk(question)) queueMicrotask(() => tell({ id, answer: "denied" }))
    // Chromium asks for a hidden document only once it is seen.
    else if (subject === "location" && document.hidden)
      addEventListener("visibilitychange", () => relay(question), { once: true })
    else if (subject === "step") ferrune.receive("stepping", () => tell({ id, answer: "again" }))
    else send(question)
  }

  addEventListener(HANDSHAKE, (event) => {
    event.stopImmediatePropagation()
    if (port) return
    event.preventDefault()
    port = (event as MouseEvent).relatedTarget ?? undefined
    globalThis.ferrunePort = port
    port?.addEventListener("ask", (question) => relay(JSON.parse((question as CustomEvent<string>).detail)))
  })
  ferrune.on("answer", tell)
  ferrune.on("locate", ({ question, answer, until }) => {
    if (Date.now() > until || document.hidden) relay(question)
    else tell({ id: question.id, answer })
  })
}

/** Other applications are opened by the main process, when the user allows it. */
export const stayWithPages = (): void => {
  ferrune.listen(navigation as EventTarget, "navigate", (event: NavigateEvent) => {
    const { url } = event.destination
    if (SHOWN.test(url)) return
    event.preventDefault()
    ferrune.send("external", url, "latest")
  })
}
