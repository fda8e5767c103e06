// biome-ignore-all lint/style/noRestrictedImports: this looks at the interface from outside; it is no part of it
import { spawn } from "node:child_process"
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Readable, Writable } from "node:stream"
import type { ShellCommand } from "@ferrune/protocol"
import { DevTools, type DevToolsSession, type ParamsOf, PIPE_FLAG } from "../../../packages/platform/src/devtools.ts"

export type Size = { readonly width: number; readonly height: number; readonly scale?: number }
type Point = { readonly x: number; readonly y: number }
type DragData = ParamsOf<"Input.dispatchDragEvent">["data"]
type MouseButton = "left" | "right" | "middle"

const FLAGS = [
  "--headless=new",
  PIPE_FLAG,
  "--no-first-run",
  "--hide-scrollbars",
  "--force-color-profile=srgb",
  "--enable-unsafe-swiftshader",
  ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
]

const PATIENCE_MS = 30_000

const MODIFIERS: Readonly<Partial<Record<string, number>>> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 }
const KEY_CODES: Readonly<Partial<Record<string, number>>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  " ": 32,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
}

/** The preview in a headless browser, for pictures and for real input events. */
export class PreviewPage {
  readonly #page: DevToolsSession
  readonly problems: Array<string> = []

  constructor(page: DevToolsSession) {
    this.#page = page
  }

  async open(address: string, { width, height, scale = 1 }: Size): Promise<void> {
    this.#page.on("Runtime.exceptionThrown", ({ exceptionDetails: { exception, text } }) =>
      this.problems.push(exception?.description ?? text),
    )
    this.#page.on("Log.entryAdded", ({ entry }) => {
      if (entry.level === "error") this.problems.push(`${entry.text} ${entry.url ?? ""}`)
    })
    await Promise.all(["Runtime.enable", "Log.enable", "Page.enable"].map((method) => this.#page.send(method)))
    const metrics = { width, height, deviceScaleFactor: scale, mobile: false }
    await this.#page.send("Emulation.setDeviceMetricsOverride", metrics)
    const loaded = new Promise((resolve) => this.#page.on("Page.loadEventFired", resolve))
    await this.#page.send("Page.navigate", { url: address })
    await loaded
    await this.settle()
  }

  async evaluate<Result>(expression: string): Promise<Result> {
    const { result, exceptionDetails } = await this.#page.send("Runtime.evaluate", {
      expression,
      returnByValue: true,
      awaitPromise: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value as Result
  }

  /** The first value of the expression that counts as true. */
  async until<Result>(expression: string, what = expression): Promise<Result> {
    const end = Date.now() + PATIENCE_MS
    for (;;) {
      const value = await this.evaluate<Result>(expression)
      if (value) return value
      if (Date.now() > end) throw new Error(`Waited in vain: ${what}`)
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
  }

  /** Waits for fonts, pictures and animations that end. */
  async settle(millis = 350): Promise<void> {
    await this.evaluate("Promise.all(Array.from(frames, (frame) => frame.document.fonts.ready)).then(() => true)")
    await new Promise((resolve) => setTimeout(resolve, millis))
  }

  /** The middle of the first element that matches, the overlay's documents first. */
  find(selector: string): Promise<Point> {
    const middle = `(() => {
      for (const frame of [...document.querySelectorAll("iframe")].reverse()) {
        const element = frame.contentDocument.querySelector(${JSON.stringify(selector)})
        if (element === null) continue
        element.scrollIntoView({ block: "nearest" })
        const outer = frame.getBoundingClientRect()
        const inner = element.getBoundingClientRect()
        return { x: outer.x + inner.x + inner.width / 2, y: outer.y + inner.y + inner.height / 2 }
      }
      return null
    })()`
    return this.until(middle, selector)
  }

  async #mouse(type: string, { x, y }: Point, button: MouseButton | "none" = "none", clickCount = 0): Promise<void> {
    const buttons = type === "mouseReleased" ? 0 : { none: 0, left: 1, right: 2, middle: 4 }[button]
    await this.#page.send("Input.dispatchMouseEvent", { type, x, y, button, buttons, clickCount })
  }

  async hover(selector: string): Promise<void> {
    await this.#mouse("mouseMoved", await this.find(selector))
  }

  async click(selector: string, button?: MouseButton, times?: number): Promise<void> {
    await this.clickAt(await this.find(selector), button, times)
  }

  async clickAt(point: Point, button: MouseButton = "left", times = 1): Promise<void> {
    // In one go: what moves would be gone by the time that each is answered.
    const sent = [this.#mouse("mouseMoved", point)]
    for (let count = 1; count <= times; count += 1)
      sent.push(this.#mouse("mousePressed", point, button, count), this.#mouse("mouseReleased", point, button, count))
    await Promise.all(sent)
  }

  /**
   * Presses on one element, moves by steps to another (or by a distance) and lets go. Where the press starts a
   * drag and drop, the browser hands it over here, since no desktop carries it.
   */
  async drag(selector: string, to: string | Point): Promise<void> {
    const from = await this.find(selector)
    const end = typeof to === "string" ? await this.find(to) : { x: from.x + to.x, y: from.y + to.y }
    let carried: DragData | undefined
    let entered = false
    const carry = (type: "dragEnter" | "dragOver" | "drop", point: Point, data: DragData) =>
      this.#page.send("Input.dispatchDragEvent", { type, ...point, data })
    const stopListening = this.#page.on("Input.dragIntercepted", ({ data }) => {
      carried = data
    })
    await this.#page.send("Input.setInterceptDrags", { enabled: true })
    await this.#mouse("mouseMoved", from)
    await this.#mouse("mousePressed", from, "left", 1)
    for (let step = 1; step <= 10; step += 1) {
      const part = step / 10
      const point = { x: from.x + (end.x - from.x) * part, y: from.y + (end.y - from.y) * part }
      if (carried === undefined) {
        await this.#mouse("mouseMoved", point, "left")
      } else {
        await carry(entered ? "dragOver" : "dragEnter", point, carried)
        entered = true
      }
      await new Promise((resolve) => setTimeout(resolve, 16))
    }
    if (carried !== undefined) await carry("drop", end, carried)
    await this.#mouse("mouseReleased", end, "left", 1)
    await this.#page.send("Input.setInterceptDrags", { enabled: false })
    stopListening()
  }

  /** Turns the wheel over an element, sideways for a swipe. */
  async wheel(selector: string, deltaX: number, deltaY: number): Promise<void> {
    const point = await this.find(selector)
    await this.#page.send("Input.dispatchMouseEvent", { type: "mouseWheel", ...point, deltaX, deltaY })
  }

  async type(text: string): Promise<void> {
    await this.#page.send("Input.insertText", { text })
  }

  /** One key with its modifiers, as in `Control+Shift+k`. */
  async key(chord: string): Promise<void> {
    const names = chord === "+" ? ["+"] : chord.split("+")
    const key = names.at(-1) ?? ""
    const modifiers = names.slice(0, -1).reduce((sum, name) => sum + (MODIFIERS[name] ?? 0), 0)
    const code = KEY_CODES[key] ?? key.toUpperCase().charCodeAt(0)
    const text = key === "Enter" ? "\r" : key.length === 1 && modifiers % 8 === 0 ? key : undefined
    const event = { key, modifiers, windowsVirtualKeyCode: code, ...(text === undefined ? {} : { text }) }
    await this.#page.send("Input.dispatchKeyEvent", { type: text === undefined ? "rawKeyDown" : "keyDown", ...event })
    await this.#page.send("Input.dispatchKeyEvent", { type: "keyUp", key, modifiers, windowsVirtualKeyCode: code })
  }

  /** The role and name of everything that a screen reader finds in the main window, in its order. */
  async spoken(): Promise<ReadonlyArray<string>> {
    const { frameTree } = await this.#page.send("Page.getFrameTree")
    const frameId = frameTree.childFrames?.[0]?.frame.id ?? frameTree.frame.id
    const { nodes } = await this.#page.send("Accessibility.getFullAXTree", { frameId })
    const byId = new Map(nodes.map((node) => [node.nodeId, node]))
    const walk = (id: string): ReadonlyArray<string> => {
      const { ignored, role, name, childIds = [] } = byId.get(id) ?? { ignored: true }
      return [...(ignored ? [] : [`${role?.value}: ${name?.value ?? ""}`]), ...childIds.flatMap(walk)]
    }
    return walk(nodes[0]?.nodeId ?? "")
  }

  async preferReducedMotion(reduced: boolean): Promise<void> {
    const features = [{ name: "prefers-reduced-motion", value: reduced ? "reduce" : "no-preference" }]
    await this.#page.send("Emulation.setEmulatedMedia", { features })
  }

  /** The commands that the interface sent since the last call. */
  sent(): Promise<ReadonlyArray<ShellCommand>> {
    return this.evaluate("preview.sent.splice(0)")
  }

  async picture(path: string): Promise<void> {
    const { data } = await this.#page.send("Page.captureScreenshot", { format: "png" })
    await writeFile(path, Buffer.from(data, "base64"))
  }
}

/** Opens an address of the preview, hands the page over and closes the browser afterwards. */
export const withPreviewPage = async <Result>(
  address: string,
  size: Size,
  use: (page: PreviewPage) => Promise<Result>,
): Promise<Result> => {
  const profile = await mkdtemp(join(tmpdir(), "ferrune-preview-"))
  const chromium = spawn(
    process.env.FERRUNE_CHROMIUM ?? "chromium",
    [...FLAGS, `--user-data-dir=${profile}`, "about:blank"],
    {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    },
  )
  const exited = new Promise((resolve, reject) => chromium.once("exit", resolve).once("error", reject))
  try {
    const devtools = new DevTools(chromium.stdio[4] as Readable, chromium.stdio[3] as Writable)
    const { targetId } = await devtools.browser.send("Target.createTarget", { url: "about:blank" })
    const page = new PreviewPage(await devtools.attach(targetId))
    await page.open(address, size)
    return await use(page)
  } finally {
    chromium.kill()
    await exited
    await rm(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}
