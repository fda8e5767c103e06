/*
 * Bundles a fixture module, runs one call of it in a real browser page and compares the answer
 * with the expected one. The fixtures do the drawing and the looking themselves; only plain values
 * come back.
 */
import { build } from "esbuild"
import { expect, test } from "vitest"
import { withPreviewPage } from "../apps/ui/preview/browser.ts"

/** What a module's `call` answers in a real page. */
const inRealPage = async (module: string, call: string): Promise<unknown> => {
  // The bundle stays in memory. As an `iife` it puts the module's exports on a global `fixture`,
  // which the call appended below reaches.
  const { outputFiles } = await build({
    entryPoints: [new URL(`../${module}`, import.meta.url).pathname],
    bundle: true,
    write: false,
    format: "iife",
    globalName: "fixture",
  })
  return withPreviewPage("about:blank", { width: 800, height: 600 }, (page) =>
    page.evaluate<unknown>(`${outputFiles[0]?.text}; fixture.${call}`),
  )
}

test("a real document draws what changed and nothing else", async () => {
  expect(await inRealPage("packages/interface/src/runtime/drawing.fixture.tsx", "run()")).toEqual({
    renamed: ["row 7"],
    opened: ["start INPUT 1000", "follow 2000"],
    focused: "List.field",
    broken: ["row 3"],
    brokenRow: "Row 3",
    whileHeld: "Row 0",
    afterTransition: "Row 999",
    atEnd: ["end"],
  })
})

test("whatever changes from one drawing of the till to the next, it looks as if drawn from nothing", async () => {
  expect(await inRealPage("apps/quarn/src/caisse/drawing/drawing.fixture.ts", "wrongDrawings(1000)")).toEqual([])
})
