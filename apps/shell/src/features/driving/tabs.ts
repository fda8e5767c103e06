import { type ControlError, fail } from "@ferrune/control"
import { type DevToolsClient, type DevToolsEvent, forEachEvent, type Page, type PageEvent } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect, type Fiber, Option, Schema, Semaphore } from "effect"
import { inTime } from "./in-time.ts"
import { AttachedToTarget, ChooserOpened, DetachedFromTarget, DialogOpening, send } from "./protocol.ts"

/** A frame as the driver reaches it: `token` names its iframe in the frame whose script walked there. */
export interface DriverFrame {
  readonly id: string
  readonly parent: { readonly frame: DriverFrame; readonly token: string } | null
}

interface Handed {
  readonly from: number
  readonly next: number
  readonly frame: DriverFrame
}

export type Chooser = typeof ChooserOpened.Type

/** What is known of a driven tab, for as long as its page lives. */
export interface TabControl {
  readonly page: Page
  /** The lowest number that no ref has had yet. */
  nextRef: number
  /** Which refs were handed out for which frame. A page that the tab comes back to still knows its own. */
  readonly handed: Array<Handed>
  /** The protocol's session of each frame that has a process of its own. */
  readonly sessions: Map<string, string>
  main: DriverFrame | null
  navigations: number
  dialog: string | null
  /** What the page asked files for, in place of the system's box. */
  chooser: Chooser | null
  choosersHeldUntil: number
  isDebugging: boolean
  /** One reading at a time numbers its refs. */
  readonly lock: Semaphore.Semaphore
  readonly attaching: Semaphore.Semaphore
}

export interface TabsOptions {
  readonly contentsOf: (tab: TabId) => Page | undefined
  readonly runFork: (task: Effect.Effect<void>) => Fiber.Fiber<unknown, unknown>
}

const AUTO_ATTACH = {
  autoAttach: true,
  waitForDebuggerOnStart: false,
  flatten: true,
  filter: [{ type: "iframe", exclude: false }],
}
/** A new tab takes that long when the machine is busy. */
const ATTACHED_WITHIN_MS = 30_000
const MOST_RANGES = 1_000

const decodeAttached = Schema.decodeUnknownOption(AttachedToTarget)
const decodeDetached = Schema.decodeUnknownOption(DetachedFromTarget)
const decodeChooser = Schema.decodeUnknownOption(ChooserOpened)
const decodeDialog = Schema.decodeUnknownOption(DialogOpening)

const newControl = (page: Page): TabControl => ({
  page,
  nextRef: 1,
  handed: [],
  sessions: new Map(),
  main: null,
  navigations: 0,
  dialog: null,
  chooser: null,
  choosersHeldUntil: 0,
  isDebugging: false,
  lock: Semaphore.makeUnsafe(1),
  attaching: Semaphore.makeUnsafe(1),
})

export const handOut = (control: TabControl, from: number, next: number, frame: DriverFrame): void => {
  if (next > from) control.handed.push({ from, next, frame })
  if (control.handed.length > MOST_RANGES) control.handed.shift()
  control.nextRef = Math.max(control.nextRef, next)
}

export const frameOfRef = ({ handed }: TabControl, ref: string): DriverFrame | undefined => {
  const number = Number(ref.slice(1))
  return handed.findLast(({ from, next }) => from <= number && number < next)?.frame
}

export type Tabs = ReturnType<typeof makeTabs>

/** The tabs that are driven, and the protocol's connection to each. */
export const makeTabs = ({ contentsOf, runFork }: TabsOptions) => {
  const controls = new Map<TabId, TabControl>()

  const followFrame = (control: TabControl, client: DevToolsClient, params: unknown): Effect.Effect<void> => {
    const attached = Option.getOrUndefined(decodeAttached(params))
    if (attached?.targetInfo.type !== "iframe") return Effect.void
    const { sessionId } = attached
    control.sessions.set(attached.targetInfo.targetId, sessionId)
    return Effect.ignore(
      Effect.all([
        send(client, "Target.setAutoAttach", AUTO_ATTACH, sessionId),
        send(client, "Page.enable", {}, sessionId),
      ]),
    ).pipe(Effect.andThen(Effect.void), (work) => Effect.sync(() => void runFork(work)))
  }

  const forgetSession = (control: TabControl, params: unknown): void => {
    const detached = Option.getOrUndefined(decodeDetached(params))
    for (const [frame, session] of control.sessions) if (session === detached?.sessionId) control.sessions.delete(frame)
  }

  const follow = (control: TabControl, client: DevToolsClient, event: DevToolsEvent): Effect.Effect<void> => {
    if (event._tag === "Detached") {
      Object.assign(control, { isDebugging: false, dialog: null, choosersHeldUntil: 0 } satisfies Partial<TabControl>)
      control.sessions.clear()
      return Effect.void
    }
    switch (event.method) {
      case "Target.attachedToTarget":
        return followFrame(control, client, event.params)
      case "Target.detachedFromTarget":
        forgetSession(control, event.params)
        break
      case "Page.javascriptDialogOpening": {
        const dialog = Option.getOrUndefined(decodeDialog(event.params))
        if (dialog) control.dialog = `${dialog.type}: ${dialog.message}`
        break
      }
      case "Page.fileChooserOpened":
        control.chooser = Option.getOrNull(decodeChooser(event.params))
        break
      case "Page.javascriptDialogClosed":
        control.dialog = null
    }
    return Effect.void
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
      if (controls.get(tab) === control) controls.delete(tab)
    })
    runFork(Effect.andThen(forEachEvent(page.events, count, "A driven tab's event"), forget))
    const client = page.devTools
    if (client === undefined) return
    runFork(forEachEvent(client.events, (event) => follow(control, client, event), "A driven tab's DevTools event"))
  }

  const controlOf = (tab: TabId): Effect.Effect<TabControl, ControlError> =>
    Effect.suspend(() => {
      const page = contentsOf(tab)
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
      // An extension's page has other frames than the tab that shows it.
      control.main = null
      control.isDebugging = true
      yield* send(client, "Page.enable")
      yield* send(client, "Emulation.setFocusEmulationEnabled", { enabled: true })
      yield* send(client, "Target.setAutoAttach", AUTO_ATTACH)
    }).pipe((work) => inTime(work, ATTACHED_WITHIN_MS), control.attaching.withPermit)

  /** The tab's connection, which is made when there is none. */
  const clientOf = Effect.fnUntraced(function* (tab: TabId) {
    const control = yield* controlOf(tab)
    const client = control.page.devTools
    if (client === undefined) return yield* fail("NotAvailable", "This engine's pages cannot be driven")
    yield* attachTo(control, client)
    return { control, client }
  })

  /** For what may keep a page busy without end, which would go on when nobody waits for it any more. */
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
