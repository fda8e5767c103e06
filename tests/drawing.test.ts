import { build } from "esbuild"
import { expect, test } from "vitest"
import { withPreviewPage } from "../apps/ui/preview/browser.ts"

test("a real document draws what changed and nothing else", async () => {
  const { outputFiles } = await build({
    entryPoints: [new URL("../packages/interface/src/runtime/drawing.fixture.tsx", import.meta.url).pathname],
    bundle: true,
    write: false,
    format: "iife",
    globalName: "fixture",
  })
  const seen = await withPreviewPage("about:blank", { width: 800, height: 600 }, (page) =>
    page.evaluate<unknown>(`${outputFiles[0]?.text}; fixture.run()`),
  )
  expect(seen).toEqual({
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
