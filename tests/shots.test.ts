/*
 * Has an agent ask a driven browser for pictures over its control connection, and checks them by
 * their pixels. A local server gives pages in plain blocks of colour, so the colour at one place
 * tells which part of a page was taken, or whether a script in it found what it expected. setUp
 * starts the server and the browser and turns agent control on; each test then connects an agent
 * of its own. The later tests look at shots that are framed, lit, shaded or turned, and mostly
 * compare colours with a tolerance.
 */
import { existsSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import sharp from "sharp"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { ControlClient } from "./control-client.ts"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { share } from "./share.ts"

interface Shot {
  readonly device?: string
  readonly width: number
  readonly height: number
  readonly image: string
  readonly cut: boolean
}

/**
 * A blue first screen, then 900 pixels of green, with the late picture in red at the left of the
 * last 100. The stripes of the small square are half a pixel wide, so at scale 2 each is exactly
 * one pixel of the picture.
 */
const PAGE = `<!doctype html><meta name="viewport" content="width=device-width"><style>
  body { margin: 0; background: rgb(0 128 0) } div { height: 100vh; background: rgb(0 0 200) } p { height: 900px; margin: 0 }
  i { position: fixed; width: 20px; height: 20px; background: repeating-linear-gradient(90deg, #000 0 .5px, #fff .5px 1px) }
</style><i></i><div></div><p></p><img src="late.svg" loading="lazy" style="position: absolute; margin-top: -100px">`
/** Green for who was at the site before, when its first script finds it as wide as its address says. */
const MEASURED = `<!doctype html><body><script>
  const isExpected = document.cookie && innerWidth + "/" + screen.width === location.hash.slice(1)
  document.body.style.background = isExpected ? "rgb(0 128 0)" : "red"</script>`
/** Red as soon as one of its documents prints, which would cover the user's window. */
const PRINTING = `<!doctype html><body style="background: rgb(0 128 0)"><script>
  const watch = (window) => window.addEventListener("beforeprint", () => { document.body.style.background = "red" })
  watch(window)
  print()
  document.execCommand("print")
  const blank = document.body.appendChild(document.createElement("iframe")).contentWindow
  watch(blank)
  blank.print()</script><iframe srcdoc="<script>parent.watch(window); print()</script>"></iframe>`
const LATE =
  '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100"><rect width="100" height="100" fill="red"/></svg>'
const LATE_MS = 1000
/**
 * Other paths, such as /measured, get MEASURED.
 */
const PAGES: Readonly<Record<string, string>> = { "/": PAGE, "/printing": PRINTING }

const folder = freshFolder()
const site = createServer(({ url }, response) => {
  // MEASURED turns green only with this cookie, so a test has to open this address before it.
  if (url === "/") response.setHeader("set-cookie", "visited=yes")
  if (url !== "/late.svg") return response.setHeader("content-type", "text/html").end(PAGES[url ?? ""] ?? MEASURED)
  setTimeout(() => response.setHeader("content-type", "image/svg+xml").end(LATE), LATE_MS)
})
let browser: DrivenBrowser
let agent: ControlClient
let url = ""

const setUp = async () => {
  site.listen(0)
  await vi.waitFor(() => expect(site.listening).toBe(true), PATIENCE)
  // Port 0 lets the system choose, and after a failed test the choice may be another, so the
  // address is made anew here.
  url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  browser = await DrivenBrowser.start(folder.path)
  await browser.send({ _tag: "RunAction", id: "ToggleAgentControl" })
  // The file is the sign that agent control is on, and clients connect by way of its folder.
  await vi.waitFor(() => expect(existsSync(join(folder.path, "control.json"))).toBe(true), PATIENCE)
}
const tearDown = async () => {
  await browser.quit()
  site.closeAllConnections()
  site.close()
  folder.remove()
}
share(setUp, tearDown)
// After each test that passed, share stops the agents, so a connection does not last into the next
// one.
beforeEach(async () => {
  agent = await vi.waitFor(() => ControlClient.connect(folder.path), PATIENCE)
})

/** The colour at a place of the picture, in shares of its sides. */
const colorAt = async ({ image }: Pick<Shot, "image">, x: number, y: number): Promise<ReadonlyArray<number>> => {
  const { data, info } = await sharp(Buffer.from(image, "base64"))
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  // Four bytes for each pixel, alpha included. In a picture of 400 by 300 the place 0.5, 0.5 is
  // row 149 and column 199, so byte (149 * 400 + 199) * 4 = 239196. Taking 1 off each side keeps a
  // share of 1 inside the picture.
  const at = (Math.floor(y * (info.height - 1)) * info.width + Math.floor(x * (info.width - 1))) * 4
  return [...data.subarray(at, at + 4)]
}

const pixelsOf = ({ image }: Shot) => sharp(Buffer.from(image, "base64")).raw().toBuffer()

/**
 * closeTo accepts a difference below half of 10 to the minus precision. For a tolerance of 10 the
 * precision is about -1.3, which gives 20 / 2 = 10 again.
 */
const near = (color: ReadonlyArray<number>, tolerance: number) =>
  color.map((channel) => expect.closeTo(channel, -Math.log10(tolerance * 2)))

test("a whole tab is pictured as often as an agent likes where the browser's window is hidden", async () => {
  const elsewhere = freshFolder()
  // Set only while this second browser starts, so that the shared one, should it start again, does
  // not get it.
  vi.stubEnv("VESK_WINDOW", "hidden")
  const hidden = await DrivenBrowser.start(elsewhere.path)
  vi.unstubAllEnvs()
  onTestFinished(async () => {
    await hidden.quit()
    elsewhere.remove()
  })
  await hidden.send({ _tag: "RunAction", id: "ToggleAgentControl" })
  const driver = await vi.waitFor(() => ControlClient.connect(elsewhere.path), PATIENCE)
  const { tab } = await driver.ask<{ readonly tab: string }>("tab_open", { url })
  for (let times = 0; times < 6; times++) {
    const image = await driver.ask<string>("screenshot", { tab, fullPage: true })
    // Seven tenths down a full page lies in the green part. A picture of the first screen alone
    // would be blue here.
    expect(await colorAt({ image }, 0.1, 0.7)).toEqual([0, 128, 0, 255])
  }
})

test("a page knows its user on each device, and its scripts find the width from the start that this gives it", async () => {
  await agent.ask("tab_open", { url })
  // For old pages it is a desktop's.
  for (const [device, size] of Object.entries({ phone: "980/393", laptop: "1440/1440" })) {
    // The page has no viewport tag, so on the phone it is laid out 980 wide on a screen of 393.
    // The expected pair travels in the hash, which the server does not see.
    const asked = { url: `${url}measured#${size}`, devices: [device], format: "png", scale: 2 }
    const [shot] = await agent.ask<ReadonlyArray<Shot>>("screenshot_devices", asked)
    expect(await colorAt(shot!, 0.5, 0.5)).toEqual([0, 128, 0, 255])
  }
})

test("a page that prints at once is pictured, and never prints", async () => {
  const size = { width: 400, height: 300 }
  const asked = { url: `${url}printing`, sizes: [size], format: "png" }
  const [shot] = await agent.ask<ReadonlyArray<Shot>>("screenshot_devices", asked)
  expect(shot).toMatchObject({ device: "400x300", ...size })
  // Red stays once it is set, so this one place tells of any print before the picture was taken.
  expect(await colorAt(shot!, 0.9, 0.9)).toEqual([0, 128, 0, 255])
})

test("pictures a page on devices, down to its end and its late pictures, with its first screen as tall as the device's", async () => {
  const devices = ["phone", "laptop"]
  const [phone, laptop] = await agent.ask<ReadonlyArray<Shot>>("screenshot_devices", {
    ...{ url, devices, fullPage: true, format: "png", scale: 2, wait: 0 },
  })
  // The phone's 393 by 852 doubles to a width of 786, and its height is that of the first screen
  // and the 900 pixels below, doubled.
  expect([phone, laptop]).toMatchObject([
    { device: "mobile", width: 786, height: 2 * (852 + 900), cut: false },
    { device: "laptop", width: 2880, height: 2 * (900 + 900) },
  ])
  // Of 1752 pixels in height, 0.4 is at about 701, inside the blue 852. 0.6 is at about 1051, in
  // the green, and 0.99 at about 1734, in the red that begins at 1652.
  expect(await Promise.all([0.4, 0.6, 0.99].map((y) => colorAt(phone!, 0.1, y)))).toEqual([
    [0, 0, 200, 255],
    [0, 128, 0, 255],
    [255, 0, 0, 255],
  ])
  const row = await sharp(Buffer.from(laptop!.image, "base64"))
    .extract({ left: 10, top: 10, width: 4, height: 1 })
    .greyscale()
    .raw()
    .toBuffer()
  // Black and white by turns show that the page was really drawn at scale 2. Enlarged from scale
  // 1, the stripes could not come out this clean.
  expect([...row]).toEqual([0, 255, 0, 255])
})

test("a tab as it is stands in a browser's window on a ground of its own colour, as fine as good screens are", async () => {
  const { tab } = await agent.ask<{ readonly tab: string }>("tab_open", { url })
  const shot = await agent.ask<Shot>("screenshot_styled", { tab })
  expect(await sharp(Buffer.from(shot.image, "base64")).metadata()).toMatchObject({ width: 3200, height: 1800 })
  const [corner = [], bar, screen] = await Promise.all([0, 0.1, 0.5].map((y) => colorAt(shot, y === 0 ? 0 : 0.3, y)))
  // The page is blue, so a ground of its colour has clearly more blue than red.
  expect(corner[2]).toBeGreaterThan(1.3 * corner[0]!)
  expect([bar, screen]).toEqual([near([40, 40, 40, 255], 10), near([0, 0, 200, 255], 10)])
})

test("a script styles the picture that it took: its ground lies in the light of a window, and in the picture's shadow", async () => {
  const { tab } = await agent.ask<{ readonly tab: string }>("tab_open", { url })
  const look = {
    canvas: "400x300",
    scale: 1,
    padding: 25,
    background: "white",
    overlay: "window",
    overlayStrength: 200,
  }
  const code = `const image = await vesk.screenshot({ tab: "${tab}" })
    const shot = await vesk.screenshot_styled({ image, ...${JSON.stringify(look)} })
    const behind = { image, backgroundImage: shot.image, canvas: "400x300", padding: 45, format: "webp" }
    return [shot.image, (await vesk.screenshot_styled(behind)).image]`
  const { images } = await agent.ask<{ readonly images: ReadonlyArray<Shot> }>("run_code", { code })
  expect(images).toMatchObject([{ format: "png" }, { format: "webp" }])
  const places = [0, 0.03, 0.79, 0.5].map((y) => colorAt(images[0]!, y === 0 ? 0 : 0.35, y))
  // The first channel is enough to tell light from shade on a white ground. It is read at the
  // corner, above the picture and below it.
  const [[shaded] = [], [lit] = [], [below] = [], screen] = await Promise.all(places)
  expect(lit).toBeGreaterThan(250)
  expect([shaded, below].map((light) => light! < 235)).toEqual([true, true])
  expect(screen).toEqual(near([0, 0, 200, 255], 20))
  // The second shot has the first as its ground on a canvas of the same size, so their corners
  // match. The precision of -1.5 allows a difference of almost 16, which leaves room for the loss
  // in webp.
  expect((await colorAt(images[1]!, 0, 0))[0]).toEqual(expect.closeTo(shaded!, -1.5))
})

/** The colours of a shot from its left edge to its right, at half its height and without their grain. */
const acrossOf = async ({ image }: Shot): Promise<ReadonlyArray<ReadonlyArray<number>>> => {
  const picture = sharp(Buffer.from(image, "base64")).removeAlpha()
  const { width, height } = await picture.metadata()
  // The middle tenth of the height, squeezed into a single row. In a picture 400 high these are 40
  // rows from 180 on, whose mean evens out the grain.
  const middle = { left: 0, top: Math.round(0.45 * height), width, height: Math.round(0.1 * height) }
  const colors = await picture.extract(middle).resize(width, 1, { fit: "fill" }).raw().toBuffer()
  return Array.from({ length: width }, (_, x) => [...colors.subarray(3 * x, 3 * x + 3)])
}

/** Without a graphics card each shot in space takes many seconds on a busy machine. */
const PATIENCE_MS = 240_000

test("draws shots flat and in space, alike each time, on nothing where nothing is asked for", {
  timeout: PATIENCE_MS,
}, async () => {
  const look = { url, canvas: "400x300", background: "transparent", frame: "none", shadow: "none", scale: 1, wait: 0 }
  const flat = await agent.ask<Shot>("screenshot_styled", look)
  const turned = { ...look, tilt: "left", lens: "none" }
  const staged = await agent.ask<Shot>("screenshot_styled", turned)
  for (const shot of [flat, staged]) {
    expect(shot).toMatchObject({ width: 400, height: 300 })
    expect(await colorAt(shot, 0, 0)).toEqual([0, 0, 0, 0])
    expect(await colorAt(shot, 0.5, 0.5)).toEqual(near([0, 0, 200, 255], 20))
  }
  // Takes the same turned shot a second time. No channel of any pixel may differ by more than 2
  // between the two.
  const [before, after] = await Promise.all([staged, await agent.ask<Shot>("screenshot_styled", turned)].map(pixelsOf))
  expect(before!.reduce((most, value, at) => Math.max(most, Math.abs(value - after![at]!)), 0)).toBeLessThan(3)
  // 4000 times 3 is 12000 on each side, so 144 million pixels. The answer is then a text that
  // names the size, not a picture.
  expect(await agent.ask("screenshot_styled", { ...look, canvas: "4000x4000", scale: 3 })).toContain("144 megapixels")
})

/** Of a light phone with a blue screen, on a ground in warm colours. */
const partOf = ([red = 0, green = 0, blue = 0]: ReadonlyArray<number>) => {
  // The order of the checks matters: a dark blue such as 0, 0, 50 is glass before it could be
  // screen. 200, 200, 200 has no spread and is metal, while 240, 150, 90 has a spread of 150 and
  // is ground.
  const most = Math.max(red, green, blue)
  if (most < 60) return "glass"
  if (blue > 1.3 * red) return "screen"
  return most - Math.min(red, green, blue) < 30 ? "metal" : "ground"
}

test("a phone that is turned shows its side, and is sharp only where the lens is focused", {
  timeout: PATIENCE_MS,
}, async () => {
  const shot = await agent.ask<Shot>("screenshot_styled", {
    ...{ url, device: "phone", theme: "light", tilt: "left", lens: "macro", focus: 0 },
    ...{ background: "sunset", canvas: "300x400", zoom: 170, scale: 1 },
  })
  const row = await acrossOf(shot)
  const parts = row.map(partOf)
  // Keeps a column only where its part differs from the one to its left, so runs shrink to one
  // name. Metal appears once, on the left, as the turn hides the other side.
  expect(parts.filter((part, x) => part !== parts[x - 1])).toEqual(["ground", "metal", "glass", "screen", "ground"])
  const blues = row.map(([, , blue = 0]) => blue)
  // The largest step in blue between neighbouring columns, over the 18 columns around x. It
  // reaches back to column x - 10, so x must be at least 10.
  const steepest = (x: number) =>
    Math.max(...blues.slice(x - 9, x + 9).map((blue, at) => Math.abs(blue - blues[x - 10 + at]!)))
  // The left edge of the screen is in focus and the right one blurred, so blue changes there over
  // more columns and in smaller steps.
  expect(steepest(parts.indexOf("screen"))).toBeGreaterThan(2 * steepest(parts.lastIndexOf("screen")))
  // Its shadow.
  expect(row[parts.indexOf("metal") - 3]![0]).toBeLessThan(0.9 * row[0]![0]!)
})
