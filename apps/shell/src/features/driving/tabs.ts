import { type ControlError, fail } from "@ferrune/control"
import {
  type DevToolsClient,
  type DevToolsEvent,
  type DrivenFrame,
  forEachEvent,
  type Page,
  type PageEvent,
} from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect, type Fiber, Option, Schema, Semaphore } from "effect"
import { inTime } from "./in-time.ts"
import type { MayRead } from "./may-read.ts"
import { ChooserOpened, DialogOpening, send } from "./protocol.ts"
import type { RefRange } from "./shared/page-request.ts"

/** `token` names its iframe in the frame whose script walked there. */
export interface DriverFrame extends DrivenFrame {
  readonly parent: { readonly frame: DriverFrame; readonly token: string } | null
}

interface Handed extends RefRange {
  readonly frame: DriverFrame
  readonly document: object
}

export type Chooser = typeof ChooserOpened.Type

interface OpenDialog {
  /** Its kind, and what it says unless agents may not read that yet. */
  readonly told: Effect.Effect<string>
  /** Of the frame that shows it and of those around it, without the page's. */
  readonly urls: ReadonlyArray<string>
}

/** What is known of a driven tab, for as long as its page lives. */
export interface TabControl {
  readonly page: Page
  /** The lowest number that no ref has had yet. */
  nextRef: number
  /** Which refs were handed out for which document. */
  handed: ReadonlyArray<Handed>
  navigations: number
  dialog: OpenDialog | null
  /** What the page asked files for, in place of the system's box. */
  chooser: Chooser | null
  choosersHeldUntil: number
  isDebugging: boolean
  /** One reading at a time numbers its refs. */
  readonly lock: Semaphore.Semaphore
  readonly attaching: Semaphore.Semaphore
}

export interface TabsOptions {
  readonly pageOf: (tab: TabId) => Page | undefined
  readonly runFork: (task: Effect.Effect<void>) => Fiber.Fiber<unknown, unknown>
  readonly mayRead: MayRead
}

/** A new tab takes that long when the machine is busy. */
const ATTACHED_WITHIN_MS = 30_000
const MOST_RANGES = 1_000

const decodeChooser = Schema.decodeUnknownOption(ChooserOpened)
const decodeDialog = Schema.decodeUnknownOption(DialogOpening)

const newControl = (page: Page): TabControl => ({
  page,
  nextRef: 1,
  handed: [],
  navigations: 0,
  dialog: null,
  chooser: null,
  choosersHeldUntil: 0,
  isDebugging: false,
  lock: Semaphore.makeUnsafe(1),
  attaching: Semaphore.makeUnsafe(1),
})

const isThere = ({ frame, document }: Handed): boolean => frame.document() === document

export const handOut = (control: TabControl, from: number, next: number, frame: DriverFrame): void => {
  control.nextRef = Math.max(control.nextRef, next)
  const document = frame.document()
  if (next <= from || document === undefined) return
  const handed = control.handed.filter(isThere)
  const last = handed.at(-1)
  const goesOn = last?.document === document && last?.next === from
  const range = { from: goesOn ? last.from : from, next, frame, document }
  control.handed = [...(goesOn ? handed.slice(0, -1) : handed), range].slice(-MOST_RANGES)
}

/** The numbers between which agents have refs of the frame's document. Others that it gave never arrived. */
export const refsOf = ({ handed }: TabControl, frame: DriverFrame): RefRange => {
  const own = handed.filter(({ document }) => document === frame.document())
  return { from: own[0]?.from ?? 0, next: own.at(-1)?.next ?? 0 }
}

export const frameOfRef = ({ handed }: TabControl, ref: string): DriverFrame | undefined => {
  const number = Number(ref.slice(1))
  const range = handed.findLast(({ from, next }) => from <= number && number < next)
  return range && isThere(range) ? range.frame : undefined
}

export type Tabs = ReturnType<typeof makeTabs>

/** The tabs that are driven, and the protocol's connection to each. */
export const makeTabs = ({ pageOf, runFork, mayRead }: TabsOptions) => {
  const controls = new Map<TabId, TabControl>()

  const dialogIn = ({ page }: TabControl, { type, message, frameId = "" }: typeof DialogOpening.Type): OpenDialog => {
    const urls = page.devTools?.urlsAround(frameId) ?? []
    const areOpen = Effect.forEach(urls, (url) => mayRead(url, false))
    return { urls, told: Effect.map(areOpen, (open) => (open.includes(false) ? type : `${type}: ${message}`)) }
  }

  const follow = (control: TabControl, event: DevToolsEvent): void => {
    if (event._tag === "Detached") {
      Object.assign(control, { isDebugging: false, dialog: null, choosersHeldUntil: 0 } satisfies Partial<TabControl>)
      return
    }
    switch (event.method) {
      case "Page.javascriptDialogOpening": {
        const dialog = Option.getOrUndefined(decodeDialog(event.params))
        if (dialog) control.dialog = dialogIn(control, dialog)
        break
      }
      case "Page.fileChooserOpened":
        control.chooser = Option.getOrNull(decodeChooser(event.params))
        break
      case "Page.javascriptDialogClosed":
        control.dialog = null
    }
  }

  const watch = (tab: TabId, control: TabControl): void => {
    const { page } = control
    const count = ({ _tag }: PageEvent) =>
      Effect.sync(() => {
        if (_tag !== "Navigated") return
        control.navigations++
        control.chooser = null
      })
    const forget = Effect.sync(() => {
      control.dialog = null
      if (controls.get(tab) === control) controls.delete(tab)
    })
    runFork(Effect.andThen(forEachEvent(page.events, count, "A driven tab's event"), forget))
    const client = page.devTools
    if (client === undefined) return
    const hear = (event: DevToolsEvent) => Effect.sync(() => follow(control, event))
    runFork(forEachEvent(client.events, hear, "A driven tab's DevTools event"))
  }

  const controlOf = (tab: TabId): Effect.Effect<TabControl, ControlError> =>
    Effect.suspend(() => {
      const page = pageOf(tab)
      if (page === undefined || page.isDestroyed()) return Effect.fail(fail("NoSuchTab", `No tab ${tab}`))
      const known = controls.get(tab)
      if (known?.page === page) return Effect.succeed(known)
      const control = newControl(page)
      controls.set(tab, control)
      watch(tab, control)
      return Effect.succeed(control)
    })

  const attachTo = (control: TabControl, client: DevToolsClient) =>
    Effect.gen(function* () {
      if (control.isDebugging && client.isAttached()) return
      yield* client.attach.pipe(
        Effect.mapError(({ message }) => fail("NotAvailable", `Cannot attach to the tab: ${message}`)),
      )
      control.isDebugging = true
      yield* send(client, "Emulation.setFocusEmulationEnabled", { enabled: true })
    }).pipe((work) => inTime(work, ATTACHED_WITHIN_MS), control.attaching.withPermit)

  /** The tab's connection, which is made when there is none. */
  const clientOf = Effect.fnUntraced(function* (tab: TabId) {
    const control = yield* controlOf(tab)
    const client = control.page.devTools
    if (client === undefined) return yield* fail("NotAvailable", "This engine's pages cannot be driven")
    yield* attachTo(control, client)
    return { control, client }
  })

  /** For what may keep a page busy without end, which would go on when the agent has stopped waiting. */
  const endingScripts = <Value>({ page }: TabControl, work: Effect.Effect<Value, ControlError>) =>
    Effect.onInterrupt(work, () => Effect.sync(() => void runFork(page.endScripts ?? Effect.void)))

  return {
    runFork,
    endingScripts,
    controlOf,
    clientOf,
    navigations: (tab: TabId) => controls.get(tab)?.navigations ?? 0,
    forget: (tab: TabId) =>
      Effect.sync(() => {
        const page = controls.get(tab)?.page
        if (page && !page.isDestroyed() && page.devTools?.isAttached()) page.devTools.detach()
      }),
  }
}
