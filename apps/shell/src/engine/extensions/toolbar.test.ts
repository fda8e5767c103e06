import type { LoadedExtension } from "@ferrune/extensions"
import sharp from "sharp"
import { expect, test } from "vitest"
import { iconOf } from "./toolbar.ts"

const square = async (width: number): Promise<LoadedExtension> => {
  const picture = await sharp({ create: { width, height: width, channels: 3, background: "red" } })
    .png()
    .toBuffer()
  return { action: { shown: () => ({ icon: { picture: picture.toString("base64") } }) } } as unknown as LoadedExtension
}

test("an icon is made as small as it is shown, unless reading it would take all memory", async () => {
  expect(await sharp(await iconOf(await square(2_000), 32)).metadata()).toMatchObject({ width: 32, format: "png" })
  await expect(iconOf(await square(5_000), 32)).rejects.toThrow("pixel limit")
})
