/*
 * Checks the widget handler against a runtime file in a temporary folder: when it is missing, when
 * it holds a closing script tag, and for addresses that aren't the widget's.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeWidgetHandler } from "./widget-document.ts"

test("the widget document holds the runtime, which can't end its own script", async () => {
  const folder = mkdtempSync(join(tmpdir(), "widget-"))
  const path = join(folder, "runtime.js")
  const ask = (url: string) => Effect.runPromise(handler({ url }))
  const handler = makeWidgetHandler(path)
  // The runtime doesn't exist yet, so the read fails. The same handler answers below once the file
  // is there, which shows that a failure isn't remembered.
  await expect(ask("vesk-widget://runtime/")).rejects.toThrow()

  writeFileSync(path, 'const text = "</SCRIPT><img src=x>"')
  const response = await ask("vesk-widget://runtime/")
  expect(await response.text()).toContain('<script>const text = "<\\/script><img src=x>"</script>')
  expect(response.headers.get("content-security-policy")).toMatch(/^default-src 'none'.* sandbox allow-scripts$/)
  for (const other of ["vesk-widget://runtime/x", "vesk-widget://other/"]) expect((await ask(other)).status).toBe(404)
  rmSync(folder, { recursive: true })
})
