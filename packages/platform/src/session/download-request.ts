import type { Protocol } from "devtools-protocol"
import type { DevToolsSession } from "../devtools.ts"

const BEGIN_TIMEOUT_MS = 60_000

/** Headers under which an answer is saved instead of shown, under the name that the server gives it. */
const asAttachment = (headers: ReadonlyArray<Protocol.Fetch.HeaderEntry>): Array<Protocol.Fetch.HeaderEntry> => {
  const isDisposition = ({ name }: Protocol.Fetch.HeaderEntry) => name.toLowerCase() === "content-disposition"
  const given = headers.find(isDisposition)?.value ?? ""
  const value = given.replace(/^[^;]*/, "attachment")
  return [...headers.filter((header) => !isDisposition(header)), { name: "Content-Disposition", value }]
}

/** Has Chromium download an address with the cookies of the frame's partition. Fails when no download comes of it. */
export const requestDownload = async (session: DevToolsSession, url: string, begun: Promise<void>): Promise<void> => {
  const failure = Promise.withResolvers<never>()
  let isAnswered = false
  const answer = async ({ requestId, responseStatusCode, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent) => {
    const status = responseStatusCode ?? 0
    // For a file that breaks off at once Chromium asks again before it has told of the download.
    if (isAnswered || (status >= 300 && status < 400)) return session.send("Fetch.continueRequest", { requestId })
    if (status >= 200 && status < 300) {
      isAnswered = true
      const headers = asAttachment(responseHeaders)
      return session.send("Fetch.continueResponse", { requestId, responseCode: status, responseHeaders: headers })
    }
    failure.reject(new Error(status === 0 ? "The server did not answer" : `The server answered ${status}`))
    return session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
  }
  const stop = session.on("Fetch.requestPaused", (event) => void answer(event).catch(failure.reject))
  const timer = setTimeout(() => failure.reject(new Error("The download did not begin")), BEGIN_TIMEOUT_MS)
  try {
    // What the cache holds of a file that broke off is of no use.
    await session.send("Network.enable")
    await session.send("Network.setCacheDisabled", { cacheDisabled: true })
    await session.send("Fetch.enable", { patterns: [{ urlPattern: "*", requestStage: "Response" }] })
    session
      .send("Page.navigate", { url }, { timeout: BEGIN_TIMEOUT_MS })
      .then(
        ({ errorText, isDownload }) => !isDownload && failure.reject(new Error(errorText ?? "The address is no file")),
        failure.reject,
      )
    await Promise.race([begun, failure.promise])
  } finally {
    clearTimeout(timer)
    stop()
    // Chromium itself asks again for the rest of a file that breaks off, and would wait for an answer to that request.
    await session.send("Fetch.disable").catch(() => {})
  }
}
