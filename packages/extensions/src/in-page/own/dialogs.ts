/** In our window Chromium shows none for an extension's page. Only a request holds the page until there is an answer. */
const ask = (shown: string, kind: string, message: unknown, text: unknown): string | null => {
  const request = new XMLHttpRequest()
  const asked = new URLSearchParams({ kind, message: `${message ?? ""}`, text: `${text ?? ""}` })
  // Only with this method the request always names its sender.
  request.open("POST", `https://dialogs.invalid/${shown}?${asked}`, false)
  request.send()
  return JSON.parse(request.responseText) as string | null
}

/** For the page that is shown in the frame of that name. */
export const showDialogs = (shown: string): void => {
  Object.assign(globalThis, {
    alert: (message?: unknown) => void ask(shown, "alert", message, ""),
    confirm: (message?: unknown) => ask(shown, "confirm", message, "") !== null,
    prompt: (message?: unknown, text?: unknown) => ask(shown, "prompt", message, text),
  })
}
