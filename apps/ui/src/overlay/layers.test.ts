/*
 * Drives the overlay layers through their lifecycle messages and checks how each opens, leaves and
 * reports the end of its exit. The state that opens a layer is searched for among the preview
 * overlays, so a tested layer without a preview there fails before its tests run. A small driver
 * threads the model through the messages and counts the finish reports among the commands that
 * come back.
 */
import type { BrowserState } from "@ferrune/protocol"
import { describe, expect, test } from "vitest"
import { someState } from "../../../../packages/protocol/src/testing.ts"
import { overlays } from "../../preview/overlays.ts"
import { sendFinishedOverlayExit } from "../bridge/index.ts"
import type { Layer, LifecycleMessage } from "./layer/index.ts"
import { layers } from "./layers.ts"

/**
 * Serves as the closing step in the tests, so none of the tested layers may show anything in this
 * default state.
 */
const closed = someState()

const openedBy = ({ name, shows }: Layer): BrowserState => {
  const open = Object.values(overlays)
    .map((change) => someState(change))
    .find((state) => shows(state) !== null)
  if (open === undefined) throw new Error(`Nothing in preview/overlays.ts opens ${name}`)
  return open
}

const changed = (state: BrowserState): LifecycleMessage => ({ _tag: "ChangedBrowserState", state, at: 0 })
const exitEnds: LifecycleMessage = { _tag: "CompletedWaitForExit" }
const pressedOutside: LifecycleMessage = { _tag: "PressedOutside" }

/** Hands the messages over one after the other; answers the last model and what each one ran. */
const live = (layer: Layer, messages: ReadonlyArray<LifecycleMessage>) => {
  let model = layer.initial
  // Each message meets the model that the one before it left, so the order of the list is the
  // order of events. An update without commands counts as an empty list.
  const ran = messages.map((message) => {
    const [next, commands = []] = layer.update(model, message)
    model = next
    return commands
  })
  return { model, ran, finished: ran.flat().filter(({ name, args }) => isFinish(name, args)).length }
}
const isFinish = (name: string, args: unknown): boolean =>
  name === sendFinishedOverlayExit.name && JSON.stringify(args) === JSON.stringify(sendFinishedOverlayExit.args)

// The split drop ends with the drag and has no exit.
const leaving = layers.filter(({ name }) => name !== "SplitDrop")

describe.each(leaving.map((layer) => [layer.name, layer] as const))("%s", (name, layer) => {
  const open = openedBy(layer)
  // The toast goes through the same exit but sends no finish report.
  const reports = name === "Toast" ? 0 : 1

  test("keeps its last state on screen while it leaves, then reports once", () => {
    // The third state arrives during the exit and must not replace the one being drawn, hence the
    // identity check below.
    const leaving = live(layer, [changed(open), changed(closed), changed(someState({ closedTabs: 1 }))])
    expect(leaving.model.leaving).toBe(open)
    expect(leaving.ran[1]).toMatchObject([{ name: "overlay/WaitForExit" }])
    expect(leaving.finished).toBe(0)
    const left = live(layer, [changed(open), changed(closed), exitEnds, exitEnds])
    expect(left.model.leaving).toBeNull()
    expect(left.finished).toBe(reports)
  })

  test("ends its exit with a press beside it, and only once", () => {
    // The press has already ended the exit, so the wait that completes afterwards finds nothing
    // left to report.
    expect(live(layer, [changed(open), changed(closed), pressedOutside, exitEnds]).finished).toBe(reports)
  })

  test("has nothing to report when it opens again while leaving", () => {
    // The wait of the first exit still completes after the layer has opened again, and must then
    // count for nothing.
    const again = live(layer, [changed(open), changed(closed), changed(open), exitEnds])
    expect(again.model).toMatchObject({ browser: open, leaving: null })
    expect(again.finished).toBe(0)
  })
})

test.each([["Toast"], ["FindBar"]])(
  "%s, beside which nothing is drawn, makes room for what opens while it leaves",
  (name) => {
    const layer = layers.find((one) => one.name === name) as Layer
    const { model } = live(layer, [
      changed(openedBy(layer)),
      changed(closed),
      changed(someState({ overlay: { _tag: "Archive" } })),
    ])
    expect(model.leaving).toBeNull()
  },
)
