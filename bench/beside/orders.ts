import { TabId } from "@ferrune/protocol"
import { Effect, Layer } from "effect"
import { ChromiumPlatform } from "../../apps/shell/src/engine/chromium/chromium-platform.ts"
import { Browser } from "../../apps/shell/src/features/control/browser-interface.ts"
import { FIRST_DRAWING, KEY_EVENTS } from "./contender.ts"

export type Order =
  | { readonly _tag: "DrawnAt" }
  | { readonly _tag: "Open"; readonly url: string }
  | { readonly _tag: "Show" | "Type" | "Close"; readonly tab: string }

/** Inside the main process: does what the measuring process orders, by the commands that the interface sends. */
export const takeOrders = Layer.effectDiscard(
  Effect.gen(function* () {
    const browser = yield* Browser
    const { windows } = yield* ChromiumPlatform
    const obey = async (order: Order): Promise<unknown> => {
      switch (order._tag) {
        case "DrawnAt": {
          const main = browser.window.views().find(({ page }) => page.url().endsWith("/index.html"))
          return main && Effect.runPromise(main.page.run(FIRST_DRAWING))
        }
        case "Open":
          browser.run({ _tag: "OpenTab", input: order.url })
          return browser.activeTabId()
        case "Close":
          return browser.run({ _tag: "RemoveTab", id: TabId.make(order.tab) })
        case "Show":
          return browser.run({ _tag: "SelectTab", id: TabId.make(order.tab) })
        case "Type":
          for (const event of KEY_EVENTS) await windows.all[0]?.host?.session.send("Input.dispatchKeyEvent", event)
      }
    }
    process.on("message", (order: Order) =>
      obey(order).then(
        (value) => process.send?.({ value }),
        (cause) => process.send?.({ error: String(cause) }),
      ),
    )
    process.send?.("ready")
  }),
)
