/*
 * Tests the theme editor through its layer: a state and messages go in, and the resulting model or
 * the commands of the last message are checked. The state does not change by itself after a
 * command, so it stays behind what was sent, which the test of the dials relies on. The last test
 * checks the conversion to Oklab against known values.
 */
import { type Backdrop, type BrowserState, hexToOklab, PRESET_THEMES, type Theme, ThemeId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { ThemeEditor } from "./index.ts"
import { themePageCount, tilesOnPage } from "./theme-pages.ts"

const backdrop = (over: Partial<Backdrop> = {}): Backdrop => ({
  colors: ["#e0b3b3"],
  intensity: 0.5,
  grain: 0.5,
  scheme: "Light",
  ...over,
})

/**
 * Its id is the one that open chooses, which makes this the current theme that edits start from.
 */
const own = (over: Partial<Backdrop>): Theme => ({
  id: ThemeId.make("own"),
  name: "Own",
  origin: "Custom",
  look: { _tag: "Fixed", backdrop: backdrop(over) },
})

const open = (over: Partial<Backdrop> = {}, themes: BrowserState["themes"] = [own(over)]) =>
  changed(someState({ overlay: { _tag: "ThemeEditor" }, themes, themeId: ThemeId.make("own") }))

/**
 * An edit sends the whole backdrop, so the fields that were not touched are expected too.
 */
const edited = (over: Partial<Backdrop>) => sendCommand({ _tag: "EditTheme", backdrop: backdrop(over) })

test("a press moves the nearest colour at once, and what is dragged stays in hand", () => {
  const colors = ["#e0b3b3", "#b3e0b3"]
  const atSecond = { x: 0.6, y: 0.75 }
  const held = after(ThemeEditor, open({ colors }), { _tag: "PressedPad", ...atSecond })
  // The drag goes to the middle of the pad, where the colour turns grey. That the first colour
  // stays shows that the press took hold of the second.
  const [command] = ran(ThemeEditor, held, { _tag: "DraggedPad", x: 0.5, y: 0.5 })
  expect(command?.args).toMatchObject({ command: { backdrop: { colors: [colors[0], "#cacaca"] } } })
  const released = after(ThemeEditor, open({ colors }), { _tag: "PressedPad", ...atSecond }, { _tag: "ReleasedPad" })
  expect(ran(ThemeEditor, released, { _tag: "DraggedPad", x: 0, y: 0 })).toEqual([])
  // Here no release is heard: closing the editor has to let go of the colour by itself.
  const closed = after(ThemeEditor, open({ colors }), { _tag: "PressedPad", ...atSecond }, changed(someState()))
  expect(ran(ThemeEditor, closed, { _tag: "DraggedPad", x: 0, y: 0 })).toEqual([])
})

test("a theme has one to three colours", () => {
  const full = ["#e0b3b3", "#b3e0b3", "#b3b3e0"]
  const after3 = after(ThemeEditor, open({ colors: full }))
  // At either limit the command is still sent, with the colours unchanged.
  expect(ran(ThemeEditor, after3, { _tag: "ClickedAddColor" })).toEqual([edited({ colors: full })])
  expect(ran(ThemeEditor, after3, { _tag: "ClickedRemoveColor" })).toEqual([edited({ colors: full.slice(0, 2) })])
  const after1 = after(ThemeEditor, open())
  expect(ran(ThemeEditor, after1, { _tag: "ClickedRemoveColor" })).toEqual([edited({})])
})

test("dials are felt from what was sent last, not from a state that is still behind", () => {
  const felt = (pattern: "LevelChange" | "Alignment") => sendCommand({ _tag: "PlayHaptic", pattern })
  const set = (value: number) => ({ _tag: "ChangedIntensity", value }) as const
  // The state keeps saying 0.5 throughout. A step is felt between 0.52 and 0.53 but not between
  // 0.53 and 0.54. Measured from 0.5, the move to 0.54 would pass that same step and be felt
  // wrongly.
  const at52 = after(ThemeEditor, open(), set(0.52))
  expect(ran(ThemeEditor, after(ThemeEditor, open()), set(0.52))).toEqual([edited({ intensity: 0.52 })])
  expect(ran(ThemeEditor, at52, set(0.53))).toEqual([edited({ intensity: 0.53 }), felt("LevelChange")])
  expect(ran(ThemeEditor, after(ThemeEditor, open(), set(0.53)), set(0.54))).toEqual([edited({ intensity: 0.54 })])
  // The end of the range has a pattern of its own, in place of the one for a step.
  expect(ran(ThemeEditor, at52, set(1))).toEqual([edited({ intensity: 1 }), felt("Alignment")])
})

test("the row opens at the chosen theme, and steps back when its last page goes", () => {
  // Nine themes and the import tile make ten tiles, so eight lie on page 0 and two on page 1. The
  // chosen theme is the ninth, at index 8, hence page 1.
  const nine = [...PRESET_THEMES.slice(0, 8), own({})]
  const opened = after(ThemeEditor, open({}, nine))
  expect(opened.page).toBe(1)
  expect(after(ThemeEditor, open({}, nine), { _tag: "ClickedNextThemes" }).page).toBe(
    themePageCount(someState({ themes: nine })) - 1,
  )
  // Three themes and the import tile fit on one page, so page 1 is gone.
  expect(after(ThemeEditor, open({}, nine), open({}, nine.slice(6))).page).toBe(0)
  const all = someState({ themes: nine })
  expect(tilesOnPage(all, 0)).toHaveLength(8)
  expect(tilesOnPage(all, 1)[0]).toEqual({ _tag: "Theme", theme: own({}) })
})

test.each([
  [
    [1, 1, 1],
    [1, 0, 0],
  ],
  [
    [1, 0, 0],
    [0.628, 0.225, 0.126],
  ],
  [
    [0, 0, 1],
    [0.452, -0.032, -0.312],
  ],
] as const)("%o is %o in Oklab", (rgb, oklab) => {
  // Adding 0 turns -0 into 0. Rounding a tiny negative value gives -0, which toEqual tells apart
  // from 0.
  expect(hexToOklab(rgb).map((value) => Math.round(value * 1000) / 1000 + 0)).toEqual(oklab)
})
