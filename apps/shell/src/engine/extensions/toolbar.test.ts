import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Extensions, LoadedExtension } from "@ferrune/extensions"
import { Effect } from "effect"
import sharp from "sharp"
import { expect, it, onTestFinished } from "vitest"
import { serveIcons, signOf } from "./toolbar.ts"

const square = async (width: number): Promise<LoadedExtension> => {
  const picture = await sharp({ create: { width, height: width, channels: 3, background: "red" } })
    .png()
    .toBuffer()
  const shown = () => ({ icon: { picture: picture.toString("base64") } })
  return { name: "Square", action: { shown } } as unknown as LoadedExtension
}

it("makes an icon as small as it is shown, unless reading it would take all memory", async () => {
  const colorOf = async (width: number) => {
    const { channels, dominant } = await sharp(await signOf(await square(width), 32)).stats()
    return [channels.length > 3, dominant.r > 200]
  }
  expect([await colorOf(2_000), await colorOf(5_000)]).toEqual([
    [false, true],
    [true, false],
  ])
})

it("reads files at once while extensions show icons that take seconds to draw", async () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-toolbar-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const layers = Array.from({ length: 5 }, (_, at) => `<g id="a${at + 1}">${`<use href="#a${at}"/>`.repeat(10)}</g>`)
  const drawing = `<defs><path id="a0" d="M0 0L16 16" stroke="red"/>${layers.join("")}</defs>${'<use href="#a5"/>'.repeat(4)}`
  writeFileSync(
    join(folder, "icon.svg"),
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16">${drawing}</svg>`,
  )
  const extension = { name: "Slow", folder, manifest: { icons: { 16: "icon.svg" } }, action: { shown: () => ({}) } }
  const serve = serveIcons({ in: () => ({ get: () => extension }) } as unknown as Extensions)
  const url = "crx://extension-icon/a/16/2?partition=b"
  const icons = Array.from({ length: 4 }, () => Effect.runPromise(serve({ url })))
  await new Promise((resolve) => setTimeout(resolve, 200))
  const asked = performance.now()
  await readFile(join(folder, "icon.svg"))
  expect(performance.now() - asked).toBeLessThan(1_000)
  expect((await Promise.all(icons)).map(({ ok }) => ok)).toEqual(Array(4).fill(true))
})
