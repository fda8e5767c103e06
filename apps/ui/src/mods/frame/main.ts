/** Runs in the frame of each mod, before the mod's own code. */
import inter from "@ferrune/interface/look/fonts/inter.woff2"
import { type ComponentChildren, h, render } from "preact"
import { BACK, type ModData, type ModNews, type ModStart, type ModTheme } from "../protocol.ts"
import type { Mod } from "./mod.ts"
import { pieces } from "./pieces.ts"
import { styles } from "./styles.ts"

const LONGEST_STATE = 4096
const SAVE_INTERVAL_MS = 50
const SAVE_DEADLINE_MS = 2000

const applyTheme = (theme: ModTheme): void => {
  for (const [name, value] of Object.entries(theme)) document.documentElement.style.setProperty(name, value)
}

const parsed = (shared: string | null): unknown => (shared === null ? null : JSON.parse(shared))

const start = ({ source, surface, command, theme, data: first }: ModStart, send: (text: string) => void): void => {
  const root = document.getElementById("root")
  if (root === null) return
  let data: ModData = first
  let view: (() => ComponentChildren) | undefined
  let unsaved: string | undefined
  let lastSave = Number.NEGATIVE_INFINITY
  const waiting = new Map<string, (saved: boolean) => void>()

  const redraw = (): void => {
    if (view !== undefined) render(h("div", null, view()), root)
  }
  const tellProblem = (problem: unknown): void => {
    view = undefined
    render(h("p", { class: "problem", role: "status" }, `This mod failed: ${problem}`), root)
  }

  /** However often a mod saves, the window hears of it now and then. */
  const post = (): void => {
    if (unsaved === undefined) return
    send(unsaved)
    unsaved = undefined
    lastSave = performance.now()
  }
  const save = (value: unknown): Promise<boolean> => {
    const text = JSON.stringify(value)
    // A mod may have put something else in the place of what makes it.
    if (typeof text !== "string" || text.length > LONGEST_STATE) return Promise.resolve(false)
    if (text === data.shared && unsaved === undefined) return Promise.resolve(true)
    if (unsaved === undefined) setTimeout(post, Math.max(0, lastSave + SAVE_INTERVAL_MS - performance.now()))
    unsaved = text
    return new Promise((resolve) => {
      waiting.get(text)?.(true)
      waiting.set(text, resolve)
      setTimeout(() => settle(text, false), SAVE_DEADLINE_MS)
    })
  }
  const settle = (text: string, saved: boolean): void => {
    waiting.get(text)?.(saved)
    waiting.delete(text)
  }

  addEventListener("message", ({ source, data: news }: MessageEvent<ModNews>) => {
    if (source !== parent) return
    if ("theme" in news) return applyTheme(news.theme)
    data = news.data
    // A later value has taken the place of those before it.
    for (const text of waiting.keys()) if (unsaved === undefined || text !== unsaved) settle(text, true)
    redraw()
  })

  const mod: Mod = {
    ...pieces,
    surface,
    command,
    get rows() {
      return data.rows
    },
    get status() {
      return data.status
    },
    get state() {
      return parsed(data.shared)
    },
    save,
    draw: (next = view) => {
      view = next
      redraw()
    },
    back: () => {
      if (surface === "command") send(BACK)
    },
  }

  applyTheme(theme)
  addEventListener("keydown", (event) => {
    if (event.key === "Escape" && !event.defaultPrevented) mod.back()
  })
  addEventListener("error", ({ message }) => tellProblem(message))
  addEventListener("unhandledrejection", ({ reason }) => tellProblem(reason))
  Object.assign(globalThis, { mod })
  // The document's policy lets inline scripts run, but no text.
  const script = document.createElement("script")
  script.textContent = `(async () => {\n${source}\n})()`
  document.body.append(script)
}

const sheet = document.createElement("style")
sheet.textContent = styles
document.head.append(sheet)
// A frame that may fetch nothing has its typeface with it.
document.fonts.add(new FontFace("Inter", inter, { weight: "100 900" }))

const hear = ({ source, data, ports: [port] }: MessageEvent<ModStart>): void => {
  if (source !== parent || port === undefined) return
  removeEventListener("message", hear)
  // The mod never gets the port, nor the event that brought it: the window reads whatever comes through, however long that takes.
  const send = port.postMessage.bind(port) as (text: string) => void
  setTimeout(() => start(data, send))
}
addEventListener("message", hear)
