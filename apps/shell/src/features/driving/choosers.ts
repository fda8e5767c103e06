import { fail } from "@ferrune/control"
import type { DevToolsClient } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Clock, Effect, Option, Schema } from "effect"
import type { Frames } from "./frames.ts"
import { askingExpression } from "./page-script.ts"
import { decode, send } from "./protocol.ts"
import { type Chooser, handOut, refsOf, type TabControl, type Tabs } from "./tabs.ts"

/** For as long after a click, the user's or an agent's, a page may ask for files. */
const CLICK_COUNTS_MS = 5_000

const intercept = (client: DevToolsClient, enabled: boolean) =>
  Effect.ignore(send(client, "Page.setInterceptFileChooserDialog", { enabled }))

export type Choosers = ReturnType<typeof makeChoosers>

/** The system's box for files must not come up before the user when it was an agent that clicked. */
export const makeChoosers = (tabs: Tabs, frames: Frames) => {
  const letGo = Effect.fnUntraced(function* (control: TabControl, client: DevToolsClient) {
    for (let left = CLICK_COUNTS_MS; left > 0; left = control.choosersHeldUntil - (yield* Clock.currentTimeMillis))
      yield* Effect.sleep(left)
    control.choosersHeldUntil = 0
    yield* intercept(client, false)
  })

  /** Before the page takes something for a click of its user. */
  const holdChoosers = Effect.fnUntraced(function* (control: TabControl, client: DevToolsClient) {
    const isHeld = control.choosersHeldUntil > 0
    control.choosersHeldUntil = (yield* Clock.currentTimeMillis) + CLICK_COUNTS_MS
    if (isHeld) return
    yield* intercept(client, true)
    tabs.runFork(letGo(control, client))
  })

  /** The field that the files are for need not be on the page. */
  const refOf = Effect.fnUntraced(function* (tab: TabId, control: TabControl, { frameId, backendNodeId }: Chooser) {
    const frame =
      control.handed.findLast((range) => range.frame.id === frameId)?.frame ?? (yield* frames.mainFrame(tab))
    const expression = askingExpression(refsOf(control, frame), control.nextRef)
    const value = yield* frames.inFrame(tab, frame, frame.run(expression, backendNodeId))
    const number = yield* decode(Schema.Int, value, "the page")
    if (number >= control.nextRef) handOut(control, number, number + 1, frame)
    return `e${number}`
  })

  /** Fails when the page has asked for files. */
  const refuseChooser = Effect.fnUntraced(function* (tab: TabId) {
    const control = yield* tabs.controlOf(tab)
    const { chooser } = control
    if (chooser === null) return
    control.chooser = null
    const ref = Option.getOrElse(
      yield* Effect.option(control.lock.withPermit(refOf(tab, control, chooser))),
      () => "its file input",
    )
    return yield* fail("NotAvailable", `The page asks for a file: give it to ${ref} with upload`)
  })

  return { holdChoosers, refuseChooser }
}
