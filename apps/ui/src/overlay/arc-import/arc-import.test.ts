/*
 * Tests the Arc import from its plain helpers up to the layer's update: the default selection, the
 * toggling of extensions, the command that Enter gives at each stage, and the colours of a space.
 * Two libraries serve the cases. The full one has something of each kind, and also an empty space
 * and an installed extension that must stay out of the selection; the bare one has nothing but
 * such leftovers. Commands are compared as values.
 */
import type { ArcImport as ArcImportState, ArcLibrary } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCloseOverlay, sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { extensionsState } from "./cards.tsx"
import { spaceColors } from "./colours.ts"
import { ArcImport, arcImportLabel, arcSelectionOf, nothingToBring } from "./index.ts"
import { UNTOUCHED } from "./update.ts"

const item = (id: string) => ({ id, url: `https://${id}.example/`, title: id, favicon: null, folders: [] })
const space = (id: string, ...pinned: ReadonlyArray<string>) => ({
  id,
  title: id,
  icon: null,
  colors: [],
  pinned: pinned.map(item),
})
const extension = (id: string, installed = false) => ({ id, name: id, icon: null, installed })
const library: ArcLibrary = {
  favorites: [item("mail")],
  spaces: [space("work", "a", "b"), space("empty")],
  cookies: { count: 9, sites: 4 },
  extensions: [extension("dark"), extension("words"), extension("here", true)],
}
const bare: ArcLibrary = { favorites: [], spaces: [space("empty")], cookies: null, extensions: [extension("x", true)] }
const showing = (arcImport: ArcImportState) => changed(someState({ overlay: { _tag: "ArcImport" }, arcImport }))

test("everything that can come is picked until it is left out", () => {
  const all = arcSelectionOf(UNTOUCHED, library)
  expect(all).toEqual({ favorites: true, spaceIds: ["work"], cookies: true, extensionIds: ["dark", "words"] })
  // The 3 tabs are the one favorite and the two pinned in "work".
  expect(arcImportLabel(all, library)).toBe("Import 3 Tabs, 2 Extensions & Sign-ins")
  expect([nothingToBring(library), nothingToBring(bare)]).toEqual([false, true])
})

test("the extensions are picked and left together, and one by one", () => {
  // With none, one and both of the missing extensions left out, 2, 1 and 0 stay picked. The
  // installed one shows up only in the mixed text.
  const states = [[], ["dark"], ["dark", "words"]].map((left) => extensionsState(library, left))
  expect(states).toEqual([
    { picked: true, meta: "2 extensions from the Chrome Web Store" },
    { picked: "mixed", meta: "1 of 2 extensions · 1 already in Ferrune" },
    { picked: false, meta: "2 extensions from the Chrome Web Store" },
  ])
  expect(extensionsState(bare, [])).toEqual({ picked: undefined, meta: "All already in Ferrune" })
  const one = after(ArcImport, showing({ _tag: "Ready", library }), { _tag: "ClickedExtension", id: "dark" })
  // From a mixed state the card first picks everything, and only the next click leaves everything
  // out.
  const [all] = ArcImport.update(one, { _tag: "ClickedExtensions" })
  const [none] = ArcImport.update(all, { _tag: "ClickedExtensions" })
  expect([one, all, none].map(({ leftExtensions }) => leftExtensions)).toEqual([["dark"], [], ["dark", "words"]])
})

// Ready comes twice, as Enter depends on the library too: with nothing to bring it closes the
// layer, otherwise it sends the selection.
test.each<[ArcImportState, ReadonlyArray<unknown>]>([
  [{ _tag: "Scanning" }, []],
  [{ _tag: "NotFound" }, [sendCloseOverlay]],
  [{ _tag: "Failed", reason: "x" }, [sendCommand({ _tag: "OpenArcImport" })]],
  [{ _tag: "Ready", library: bare }, [sendCloseOverlay]],
  [{ _tag: "Ready", library }, [sendCommand({ _tag: "ImportFromArc", selection: arcSelectionOf(UNTOUCHED, library) })]],
])("Enter takes the next step from %j", (state, commands) => {
  expect(ran(ArcImport, after(ArcImport, showing(state)), { _tag: "PressedEnter" })).toEqual(commands)
})

test("a space wears its own colours, with ink that can be read on them", () => {
  // The invalid entry is dropped, so the first and last valid colours are the ends. Their
  // luminances, about 0.12 and 0.30, average far below the limit of 0.62, hence white ink.
  expect(spaceColors({ title: "Work", colors: ["#102030", "nonsense", "#405060"] })).toEqual({
    from: "#102030",
    to: "#405060",
    ink: "#ffffff",
  })
  // One colour serves as both ends, and its luminance of about 0.91 calls for dark ink.
  expect(spaceColors({ title: "", colors: ["#F6E8B0"] }).ink).toBe("#2c1a11")
  expect(spaceColors({ title: "Work", colors: [] }).from).toBe("hsl(96 58% 56%)")
})
