import type {} from "../../page/scripts/driver.ts"

/** Runs in our own world of a document, before the port of the page's world opens. */
export const relayQuestions = (handshake: string): void => {
  let port: EventTarget | undefined
  document.addEventListener(handshake, (event) => {
    event.stopImmediatePropagation()
    if (port) return
    event.preventDefault()
    port = (event as MouseEvent).relatedTarget ?? undefined
    port?.addEventListener("ask", (question) => ferrune.send("ask", (question as CustomEvent<string>).detail))
  })
  ferrune.on("answer", ({ id, answer }: { id: string; answer: string }) =>
    port?.dispatchEvent(new CustomEvent(id, { detail: answer })),
  )
}

/** Other applications are opened by the main process, when the user allows it. */
export const stayWithPages = (): void => {
  const shown = /^(https?|about|blob|data|javascript|view-source|filesystem|chrome-extension):/i
  ferrune.listen(navigation as EventTarget, "navigate", (event: NavigateEvent) => {
    const { url } = event.destination
    if (shown.test(url)) return
    event.preventDefault()
    ferrune.send("external", url, "latest")
  })
}
