/*
 * Presents an extension's open popup as a page, with its scripts run over a DevTools session. The
 * session is attached when the first script runs and is shared by the later ones. Address and open
 * state are read from the popup at each call, and whatever isn't overridden here comes from
 * neutralPage.
 */
import { type ActionPopup, type Page, type PageEvent, ScriptFailed } from "@ferrune/engine"
import type { OpenedPopup } from "@ferrune/extensions"
import type { Chromium, DevToolsSession } from "@ferrune/platform"
import { Effect, Queue, Stream } from "effect"
import { neutralPage } from "../engine/chromium/neutral-page.ts"

interface Evaluated {
  readonly result: { readonly value?: unknown }
  readonly exceptionDetails?: { readonly text: string; readonly exception?: { readonly description?: string } }
}

/** Popups are no views, and share no ids with them. */
const FIRST_ID = 1_000_000_000
/**
 * With the pause of 20 ms after each failed try, this gives a popup about two seconds to become
 * attachable.
 */
const TRIES = 100

/** An open popup as everyone above the engine knows it. */
export const actionPopupOf = ({ extension, popup }: OpenedPopup, chromium: Chromium): ActionPopup => {
  let session: Promise<DevToolsSession> | undefined
  const attach = async (): Promise<DevToolsSession> => {
    for (let tries = 0; tries < TRIES && popup.isOpen; tries++) {
      const found = await popup.attach(chromium.devtools)
      if (found) return found
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    throw new Error("The popup is closed")
  }
  const run = (expression: string, userGesture = false) =>
    Effect.tryPromise({
      try: async () => {
        // The promise is kept rather than the session, so scripts that start together wait for one
        // attachment instead of making two.
        session ??= attach()
        const options = { expression, userGesture, awaitPromise: true, returnByValue: true }
        const { result, exceptionDetails } = await (await session).send<Evaluated>("Runtime.evaluate", options)
        // A script that throws still gets an ordinary reply from Runtime.evaluate. Without this
        // line its error would pass for a result and never become a ScriptFailed.
        if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
        return result.value as unknown
      },
      catch: (cause) => new ScriptFailed({ cause }),
    })
  const page: Page = {
    ...neutralPage("A popup"),
    id: FIRST_ID + popup.id,
    events: Stream.callback<PageEvent>((queue) =>
      Effect.promise(async () => {
        // The one event of a popup comes when it closes, and ending the queue then lets readers of
        // the stream finish.
        await popup.closed
        Queue.offerUnsafe(queue, { _tag: "Destroyed" })
        Queue.endUnsafe(queue)
      }),
    ),
    isDestroyed: () => !popup.isOpen,
    url: () => popup.url,
    title: () => extension.name,
    close: () => popup.close(),
    run,
    runIsolated: (_world, code) => run(code),
  }
  return {
    extension: extension.id,
    page,
    hold: () => popup.hold(),
    close: () => popup.close(),
    isOpen: () => popup.isOpen,
  }
}
