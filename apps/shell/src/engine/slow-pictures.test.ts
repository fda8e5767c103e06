/*
 * Checks that drawing costly pictures doesn't hold up file reading. It writes an SVG that is slow
 * to draw, starts four drawings at once through extension icons or download thumbnails, and reads
 * a file meanwhile. The read must return within a second, and every drawing must still give a
 * result.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Extensions } from "@ferrune/extensions"
import { Effect } from "effect"
import { afterAll, expect, it } from "vitest"
import { thumbnailOf } from "./desktop/pictures.ts"
import { serveIcons } from "./extensions/toolbar.ts"

const folder = mkdtempSync(join(tmpdir(), "ferrune-pictures-"))
const file = join(folder, "icon.svg")
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * Each layer uses the one below it ten times, so a5 amounts to 100,000 paths and its three uses to
 * 300,000, all from a small file.
 */
const layers = Array.from({ length: 5 }, (_, at) => `<g id="a${at + 1}">${`<use href="#a${at}"/>`.repeat(10)}</g>`)
const drawing = `<defs><path id="a0" d="M0 0L16 16" stroke="red"/>${layers.join("")}</defs>${'<use href="#a5"/>'.repeat(3)}`
writeFileSync(file, `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16">${drawing}</svg>`)

const extension = { name: "Slow", folder, manifest: { icons: { 16: "icon.svg" } }, action: { shown: () => ({}) } }
const icon = serveIcons({ in: () => ({ get: () => extension }) } as unknown as Extensions)

it.for([
  ["extensions show icons", () => icon({ url: "crx://extension-icon/a/16/2?partition=b" })],
  ["downloads show pictures", () => thumbnailOf(file, 32)],
] as const)("files are read at once while %s that take seconds to draw", { timeout: 60_000 }, async ([, draw]) => {
  const drawn = Array.from({ length: 4 }, () => Effect.runPromise<unknown, never>(draw()))
  // Lets the drawings get under way, since a read asked for too early would prove nothing.
  await new Promise((resolve) => setTimeout(resolve, 300))
  const asked = performance.now()
  await readFile(file)
  expect(performance.now() - asked).toBeLessThan(1_000)
  expect(await Promise.all(drawn)).not.toContain(undefined)
})
