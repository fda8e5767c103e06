import { type ActionPopup, type Page, type PageEvent, ScriptFailed } from "@ferrune/engine"
import type { OpenedPopup } from "@ferrune/extensions"
import { type Chromium, InnerPageClient } from "@ferrune/platform"
import { Effect, Queue, Stream } from "effect"
import { devToolsOf } from "../chromium/devtools-client.ts"
import { neutralPage } from "../chromium/neutral-page.ts"

interface Evaluated {
  readonly result: { readonly value?: unknown }
  readonly exceptionDetails?: { readonly text: string; readonly exception?: { readonly description?: string } }
}

/** Popups are no views, and share no ids with them. */
const FIRST_ID = 1_000_000_000

/** An open popup as all above the engine knows it. */
export const actionPopupOf = ({ extension, popup }: OpenedPopup, chromium: Chromium): ActionPopup => {
  const client = new InnerPageClient(popup, () => chromium.devtools)
  const run = (expression: string, userGesture = false) =>
    Effect.tryPromise({
      try: async () => {
        await client.attach()
        const options = { expression, userGesture, awaitPromise: true, returnByValue: true }
        const { result, exceptionDetails } = (await client.send("Runtime.evaluate", options)) as Evaluated
        if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
        return result.value
      },
      catch: (cause) => new ScriptFailed({ cause }),
    })
  const go = (step: string) => () => void Effect.runFork(Effect.ignore(run(step)))
  const page: Page = {
    ...neutralPage("A popup"),
    id: FIRST_ID + popup.id,
    events: Stream.callback<PageEvent>((queue) =>
      Effect.promise(async () => {
        popup.on("navigated", (url) => Queue.offerUnsafe(queue, { _tag: "Navigated", url }))
        await popup.closed
        Queue.offerUnsafe(queue, { _tag: "Destroyed" })
        Queue.endUnsafe(queue)
      }),
    ),
    isDestroyed: () => !popup.isOpen,
    isLoading: () => popup.isLoading,
    devTools: devToolsOf(client, {
      isOver: () => !popup.isOpen,
      onEnd: (hear) => {
        void popup.closed.then(hear)
        return () => {}
      },
    }),
    url: () => popup.url,
    title: () => popup.title || extension.name,
    close: () => popup.close(),
    goBack: go("navigation.canGoBack && void navigation.back()"),
    goForward: go("navigation.canGoForward && void navigation.forward()"),
    reload: go("location.reload()"),
    reloadIgnoringCache: go("location.reload()"),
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
