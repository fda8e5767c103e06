import { ownAddress } from "@ferrune/interface/kit"
import { mount } from "@ferrune/interface/runtime"
import { MOD_STATE_LIMIT, type ModView, type ProfileId, WIDGET_URL } from "@ferrune/protocol"
import { order } from "../bridge/index.ts"
import {
  BACK,
  MOD_THEME_VARIABLES,
  type ModData,
  type ModNews,
  type ModStart,
  type ModTheme,
  type ShownSurface,
} from "./protocol.ts"
import { onStrayMessage } from "./stray-messages.ts"
import { makeThrottle } from "./throttle.ts"

const MOD_STATE_THROTTLE_MS = 50
/** A mod's frame posts at most one message for each of these; one that posts far more is up to no good. */
const MOST_MESSAGES = 100
const COUNTED_MS = 1000

type ShownMod = {
  readonly profile: ProfileId
  readonly id: string
  /** Empty when the mod can share nothing. */
  readonly instance: string
  readonly surface: ShownSurface
  readonly command: string
  readonly name: string
  readonly source: string
  readonly rows: ModView["rows"]
  readonly status: ModView["status"]
  readonly shared: string | null
}

/** What carries the theme's variables: the roots of the documents, and the bar in the page's own colours. */
const THEMED = [".app, .palette-layer, .little-arc, .mod-window", ".top-bar"]

const themeOf = (element: HTMLElement): ModTheme => {
  const style = getComputedStyle(element)
  const theme = Object.fromEntries(MOD_THEME_VARIABLES.map((name) => [name, style.getPropertyValue(name)]))
  // The bar above a page has an ink of its own.
  return { ...theme, "--text": style.color }
}

const dataOf = ({ rows, status, shared }: ShownMod): ModData => ({ rows, status, shared })

/** Tells when a frame floods the document with messages, which would hold up everything else in it. */
const makeCounter = (flooded: () => void) => {
  let count = 0
  let since = 0
  return () => {
    const now = performance.now()
    if (now - since > COUNTED_MS) [count, since] = [0, now]
    count += 1
    if (count === MOST_MESSAGES) flooded()
  }
}

/** A host for each mod: what one does to its process holds up no other. */
const addressFor = (id: string): string =>
  ownAddress(WIDGET_URL).replace("https://", `https://${id.replaceAll(/[^a-z0-9]/g, "-").slice(0, 60)}-mod.`)

const makeFrame = (name: string): HTMLIFrameElement => {
  const frame = document.createElement("iframe")
  frame.setAttribute("sandbox", "allow-scripts")
  frame.referrerPolicy = "no-referrer"
  // What is typed elsewhere would go to a mod that takes the keyboard.
  frame.allow = "focus-without-user-activation 'none'"
  frame.title = name
  return frame
}

/** Runs a mod's own interface in a frame that can do nothing but draw, and speak through one port. */
export const ShowMod = mount("mods/ShowMod", (element, first: ShownMod) => {
  const { profile, id, instance, surface, command, source } = first
  const states = makeThrottle(MOD_STATE_THROTTLE_MS, (value: string) =>
    order({ _tag: "SetModState", profile, id, instance, value }),
  )
  let data = dataOf(first)

  const open = () => {
    const frame = makeFrame(first.name)
    const { port1: port, port2 } = new MessageChannel()
    let isLoaded = false
    const close = (): void => {
      port.close()
      frame.remove()
      forgetStrays()
    }
    const stop = (): void => {
      close()
      element.textContent = "Stopped: it sent too much"
    }
    const count = makeCounter(stop)
    const forgetStrays = onStrayMessage(frame, stop)

    port.onmessage = ({ data: said }: MessageEvent<unknown>) => {
      count()
      if (said === BACK && surface === "command") return order({ _tag: "BackModCommand" })
      if (instance === "" || typeof said !== "string" || said === "" || said.length > MOD_STATE_LIMIT) return
      states.give(said)
    }
    frame.addEventListener(
      "load",
      () => {
        isLoaded = true
        const start: ModStart = { source, surface, command, theme: themeOf(element), data }
        frame.contentWindow?.postMessage(start, "*", [port2])
        if (surface !== "command") return
        frame.dataset.keyboard = "given"
        frame.focus()
      },
      { once: true },
    )
    // It took the keyboard from somebody, and could do so for seconds after a click. A new frame has none.
    frame.addEventListener("intruded", () => {
      close()
      shown = open()
    })
    frame.src = addressFor(id)
    element.append(frame)
    return {
      close,
      tell: (news: ModNews): void => {
        if (isLoaded) frame.contentWindow?.postMessage(news, "*")
      },
    }
  }
  let shown = open()

  const watch = new MutationObserver(() => shown.tell({ theme: themeOf(element) }))
  for (const themed of THEMED.map((selector) => element.closest(selector))) {
    if (themed !== null) watch.observe(themed, { attributeFilter: ["style"] })
  }

  return {
    follow: (next) => {
      data = dataOf(next)
      shown.tell({ data })
    },
    end: () => {
      states.end()
      watch.disconnect()
      shown.close()
    },
  }
})
