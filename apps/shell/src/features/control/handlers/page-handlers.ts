import { type ControlError, fail, isPaste, type PageStatus, type Snapshot } from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { DEFAULT_TIMEOUT_MS } from "../../driving/page-driver.ts"
import type { SnapshotOptions } from "../../driving/reading.ts"
import { chooseFiles } from "../chosen-files.ts"
import { heldFailure } from "../waiting-pages.ts"
import type { Handlers, Means } from "./handler.ts"

const EVAL_TIMEOUT_MS = 30_000
const CODE_SHOWN = 500

/** There it gives the page what the user selected last, in whatever program, also where no field is. */
const MIDDLE_PASTES = process.platform === "linux"

const WHOLE: SnapshotOptions = {
  interactive: false,
  compact: false,
  depth: Number.POSITIVE_INFINITY,
  ref: null,
  urls: false,
  find: null,
}

/** The start of a script, and how much more of it there is. */
const shownCode = (code: string): string => {
  const hidden = code.length - CODE_SHOWN
  return hidden > 0 ? `${code.slice(0, CODE_SHOWN)}…\n\n(${hidden.toLocaleString("en")} more characters)` : code
}

/** Requests that read pages and act on them. */
export const pageHandlers = ({ driver, road, fileKeeper }: Means) => {
  const describe = Effect.fnUntraced(function* (tab: TabId, options: SnapshotOptions) {
    const { snapshot, truncated } = yield* driver.snapshot(tab, options)
    const page = yield* road.tabContents(tab)
    return { tab, url: page.url(), title: page.title(), snapshot, truncated } satisfies Snapshot
  })

  const act = (tab: TabId, action: Effect.Effect<unknown, ControlError>): Effect.Effect<PageStatus, ControlError> =>
    road.act(tab, DEFAULT_TIMEOUT_MS, action)

  /** What the user copied may be a secret. Pages ask before they read it too. */
  const guardPaste = (tab: TabId, what: "copied" | "selected") => {
    const message = `Let an agent paste what you ${what}?`
    return road.approveOn(tab, { kind: "clipboard", message, detail: (site) => `On ${site}` })
  }

  const press = Effect.fnUntraced(function* (tab: TabId, key: string) {
    if (isPaste(key)) yield* guardPaste(tab, "copied")
    yield* driver.press(tab, key, yield* road.guardFocus(tab))
  })

  return {
    snapshot: Effect.fnUntraced(function* ({ tab: asked, depth, ...options }, client) {
      const tab = yield* road.enter(client, "snapshot", asked)
      return yield* road.reading(tab, describe(tab, { ...WHOLE, ...options, depth: depth ?? WHOLE.depth }))
    }),

    find: Effect.fnUntraced(function* ({ tab: asked, text }, client) {
      const tab = yield* road.enter(client, "find", asked)
      return yield* road.reading(tab, describe(tab, { ...WHOLE, find: text }))
    }),

    text: Effect.fnUntraced(function* ({ tab: asked, ref = null }, client) {
      const tab = yield* road.enter(client, "text", asked)
      const { text, truncated } = yield* road.reading(tab, driver.text(tab, ref))
      return { tab, url: (yield* road.tabContents(tab)).url(), text, truncated }
    }),

    screenshot: Effect.fnUntraced(function* ({ tab: asked, fullPage = false, ref = null }, client) {
      const tab = yield* road.enter(client, "screenshot", asked)
      return (yield* road.reading(tab, driver.screenshot(tab, fullPage, ref))).image
    }),

    click: Effect.fnUntraced(function* ({ tab: asked, ref, button = "left", double }, client) {
      const tab = yield* road.enter(client, "click", asked)
      yield* road.guardRef(tab, ref)
      if (button === "middle" && MIDDLE_PASTES) yield* guardPaste(tab, "selected")
      return yield* act(tab, driver.click(tab, ref, button, double === true ? 2 : 1))
    }),

    hover: Effect.fnUntraced(function* ({ tab: asked, ref }, client) {
      const tab = yield* road.enter(client, "hover", asked)
      yield* road.guardRef(tab, ref)
      return yield* act(tab, driver.hover(tab, ref))
    }),

    fill: Effect.fnUntraced(function* ({ tab: asked, ref, text, submit }, client) {
      const tab = yield* road.enter(client, "fill", asked)
      const frame = yield* road.guardRef(tab, ref)
      const fill = driver.fill(tab, ref, text, (sensitive) => road.askSensitive(tab, sensitive, frame))
      return yield* act(tab, submit === true ? Effect.andThen(fill, press(tab, "Enter")) : fill)
    }),

    fill_form: Effect.fnUntraced(function* ({ tab: asked, fields }, client) {
      const tab = yield* road.enter(client, "fill_form", asked)
      const before = (ref: string, sensitive: boolean) =>
        Effect.flatMap(road.guardRef(tab, ref), (frame) => road.askSensitive(tab, sensitive, frame))
      return yield* act(tab, driver.fillForm(tab, fields, before))
    }),

    type: Effect.fnUntraced(function* ({ tab: asked, text }, client) {
      const tab = yield* road.enter(client, "type", asked)
      const focus = yield* road.guardFocus(tab)
      return yield* act(tab, driver.insertText(tab, text, focus))
    }),

    press: Effect.fnUntraced(function* ({ tab: asked, key }, client) {
      const tab = yield* road.enter(client, "press", asked)
      return yield* act(tab, press(tab, key))
    }),

    select: Effect.fnUntraced(function* ({ tab: asked, ref, values }, client) {
      const tab = yield* road.enter(client, "select", asked)
      yield* road.guardRef(tab, ref)
      return yield* act(tab, driver.selectOptions(tab, ref, values))
    }),

    scroll: Effect.fnUntraced(function* ({ tab: asked, ref = null, dx = 0, dy = 0 }, client) {
      const tab = yield* road.enter(client, "scroll", asked)
      if (ref !== null) yield* road.guardRef(tab, ref)
      return yield* road.act(tab, 0, driver.scroll(tab, ref, dx, dy))
    }),

    upload: Effect.fnUntraced(function* ({ tab: asked, ref, files }, client) {
      const tab = yield* road.enter(client, "upload", asked)
      const frame = yield* road.guardRef(tab, ref)
      yield* driver.fileInput(tab, ref)
      const chosen = yield* chooseFiles(files)
      const detail = (site: string) => `To ${site}:\n\n${chosen.map(({ path }) => path).join("\n")}`
      const question = { kind: "upload", message: "Upload files to this page?", detail, onceOnly: true }
      yield* road.approveOn(tab, question, frame)
      const kept = yield* fileKeeper.keep(chosen)
      return yield* act(tab, driver.upload(tab, ref, kept))
    }),

    wait: Effect.fnUntraced(function* ({ tab: asked, timeout = DEFAULT_TIMEOUT_MS, ms, ...until }, client) {
      const tab = yield* road.enter(client, "wait", asked)
      const before = driver.navigations(tab)
      if (ms !== undefined) yield* Effect.sleep(ms)
      const { text = null, textGone = null, ref = null, load = false } = until
      const isAsked = text !== null || textGone !== null || ref !== null || load
      if (isAsked) yield* road.reading(tab, driver.wait(tab, { text, textGone, ref, load }, timeout))
      return yield* driver.status(tab, before)
    }),

    eval: Effect.fnUntraced(function* ({ tab: asked, expression }, client) {
      const tab = yield* road.enter(client, "eval", asked)
      const origin = yield* driver.originOf(tab)
      const detail = (site: string) => `On ${site}:\n\n${shownCode(expression)}`
      yield* road.approveOn(tab, { kind: "eval", message: "Run JavaScript in this page?", detail, onceOnly: true })
      const late = fail("Timeout", `The script did not finish in ${EVAL_TIMEOUT_MS / 1000}s`)
      const evaluated = Effect.timeoutOrElse(driver.evaluate(tab, expression, origin), {
        duration: EVAL_TIMEOUT_MS,
        orElse: () => Effect.fail(late),
      })
      return yield* road.reading(tab, evaluated)
    }),

    dialog: Effect.fnUntraced(function* ({ tab: asked, accept, text = null }, client) {
      const tab = yield* road.enter(client, "dialog", asked)
      const { dialog } = yield* driver.status(tab, driver.navigations(tab))
      const leaves = accept && dialog?.startsWith("beforeunload") === true
      if (leaves && (yield* road.tabContents(tab)).isTouched?.()) return yield* heldFailure(tab)
      return yield* act(tab, driver.dialog(tab, accept, text, road.guardSites))
    }),
  } satisfies Partial<Handlers>
}
