import type { LoadedExtension } from "@ferrune/extensions"
import sharp from "sharp"
import { expect, it } from "vitest"
import { signOf } from "./toolbar.ts"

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
