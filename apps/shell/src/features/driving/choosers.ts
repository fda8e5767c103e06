import { fail } from "@ferrune/control"
import type { DevToolsClient } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Clock, Effect, Option, Schema } from "effect"
import type { Frames } from "./frames.ts"
import { askingExpression } from "./page-script.ts"
import { decode, Evaluated, Resolved, send } from "./protocol.ts"
import { type Chooser, handOut, type TabControl, type Tabs } from "./tabs.ts"

/** For as long after a click a page may ask for files, whoever clicked. */
const CLICK_COUNTS_MS = 5_000

const intercept = (control: TabControl, client: DevToolsClient, enabled: boolean) =>
  Effect.forEach(
    [undefined, ...control.sessions.values()],
    (session) => Effect.ignore(send(client, "Page.setInterceptFileChooserDialog", { enabled }, session)),
    { concurrency: "unbounded", discard: true },
  )

export type Choosers = ReturnType<typeof makeChoosers>

/** The system's box for files must not come up before the user when it was an agent that clicked. */
export const makeChoosers = (tabs: Tabs, frames: Frames) => {
  const letGo = Effect.fnUntraced(function* (control: TabControl, client: DevToolsClient) {
    for (let left = CLICK_COUNTS_MS; left > 0; left = control.choosersHeldUntil - (yield* Clock.currentTimeMillis))
      yield* Effect.sleep(left)
    control.choosersHeldUntil = 0
    yield* intercept(control, client, false)
  })

  /** Before the page takes something for a click of its user. */
  const holdChoosers = Effect.fnUntraced(function* (control: TabControl, client: DevToolsClient) {
    const isHeld = control.choosersHeldUntil > 0
    control.choosersHeldUntil = (yield* Clock.currentTimeMillis) + CLICK_COUNTS_MS
    if (isHeld) return
    yield* intercept(control, client, true)
    tabs.runFork(letGo(control, client))
  })

  /** The field that the files are for need not be on the page. */
  const refOf = Effect.fnUntraced(function* (tab: TabId, control: TabControl, { frameId, backendNodeId }: Chooser) {
    const frame =
      control.handed.findLast((range) => range.frame.id === frameId)?.frame ?? (yield* frames.mainFrame(tab))
    const { executionContextId } = yield* frames.worldOf(tab, frame)
    const node = yield* frames.inFrame(tab, frame, "DOM.resolveNode", { backendNodeId, executionContextId })
    const { objectId } = (yield* decode(Resolved, node, "DOM.resolveNode")).object
    const call = { objectId, functionDeclaration: askingExpression(control.nextRef), returnByValue: true }
    const answer = yield* frames.inFrame(tab, frame, "Runtime.callFunctionOn", call)
    const { value } = (yield* decode(Evaluated, answer, "the page")).result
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
    const ref = Option.getOrElse(yield* Effect.option(refOf(tab, control, chooser)), () => "its file input")
    return yield* fail("NotAvailable", `The page asks for a file: give it to ${ref} with upload`)
  })

  return { holdChoosers, refuseChooser }
}
