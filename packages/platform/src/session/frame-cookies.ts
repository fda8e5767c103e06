import { helperPage } from "../chromium/helper-extension.ts"
import type { DevTools } from "../devtools.ts"
import { unlessGone } from "../page/answers.ts"
import type { NativePage } from "../page/page.ts"

/** A site in a frame, and the one whose page it is in. */
interface Framed {
  readonly origin: string
  readonly top: string
}

/** Whether the user has been to that site: a frame without cookies has nothing to ask for. */
export const hasCookies = async ({ frame }: NativePage, url: string): Promise<boolean> => {
  const answer = await unlessGone(
    frame?.session.send("Network.getCookies", { urls: [url] }) ?? Promise.resolve(undefined),
  )
  return answer?.cookies.some(({ partitionKey }) => partitionKey === undefined) ?? false
}

/**
 * Only these frames use the cookies of their sites where Chromium withholds them from others. Its own permission for it
 * reaches no partition but the first.
 */
export const letUseCookies = async (devtools: DevTools, framed: ReadonlyArray<Framed>): Promise<void> => {
  const rules = framed.map(({ origin, top }) => ({
    primaryPattern: `${origin}/*`,
    secondaryPattern: `${top}/*`,
    setting: "allow",
  }))
  const helper = await helperPage(devtools)
  await helper.send("Runtime.evaluate", { expression: `letUseCookies(${JSON.stringify(rules)})`, awaitPromise: true })
}
