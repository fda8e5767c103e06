/*
 * Joins Chromium's services with a second set for WebKit and offers them under the same service
 * tags. A session made here stands for one in each engine, and `halvesOf` finds the two again
 * whenever an engine needs its own. Pages open in Chromium, unless the trial's `createWebKit`
 * makes them. The module is connected first, while its lines find a receiver only once the layer
 * is built.
 */
import { Engine, EngineTrial, type EngineTrialForm, type Session, UiHost, type View, WindowHost } from "@ferrune/engine"
import { Context, Effect, Layer, Stream } from "effect"
import { chromiumServices, hostedDocuments } from "../chromium/chromium-engine.ts"
import { ChromiumPlatform } from "../chromium/chromium-platform.ts"
import { carryCookies } from "../cookies.ts"
import { makePortablePlatform } from "../portable/platform.ts"
import { webKitTransport } from "./bridge.ts"
import { type Halves, hybridSession } from "./hybrid-session.ts"
import { isChromium, mixedWindow } from "./mixed-window.ts"
import { makePlacements, type Placements } from "./placements.ts"

/** Hands the module a command; those for a window of Chromium's name it. */
type SendLine = (line: string, window?: number) => void

/** The native module that draws WebKit's pages. */
export interface WebKitModule {
  readonly connect: (receive: (line: string) => void) => SendLine
}

type HalvesOf = (session: Session) => Halves

const makeEngine = (
  chromium: Engine["Service"],
  webKit: Engine["Service"],
  { track }: Placements,
): { readonly engine: Engine["Service"]; readonly halvesOf: HalvesOf } => {
  // Holds the sessions made by `createSession` below; any other makes `halvesOf` throw. The weak
  // keys let a pair go together with its session.
  const pairs = new WeakMap<Session, Halves>()
  const halvesOf: HalvesOf = (session) => {
    const halves = pairs.get(session)
    if (halves === undefined) throw new Error("Missing Chromium session")
    return halves
  }
  const { automation } = chromium
  const engine: Engine["Service"] = {
    ...chromium,
    // A getter, because the spread above would fix the version at the value it had when this
    // object was made.
    get version() {
      return chromium.version
    },
    ...(automation && {
      automation: {
        ...automation,
        createOffscreenPage: (session, size) => automation.createOffscreenPage(halvesOf(session).chromium, size),
      },
    }),
    // Chromium is given its own half, as it didn't make the joined session.
    createPageView: (session) => track(chromium.createPageView(halvesOf(session).chromium)),
    createConfinedView: (host) => Effect.map(chromium.createConfinedView(host), track),
    createServedView: (partition, document) => Effect.map(chromium.createServedView(partition, document), track),
    createSession: Effect.fnUntraced(function* (options, handlers) {
      // One after the other: if Chromium's session fails, WebKit's isn't tried and no pair is
      // stored.
      const halves = {
        chromium: yield* chromium.createSession(options, handlers),
        webKit: yield* webKit.createSession(options, handlers),
      }
      const session = hybridSession(halves)
      pairs.set(session, halves)
      return session
    }),
  }
  return { engine, halvesOf }
}

/** The overlay lies above the pages of both engines, which only a page of WebKit's can. */
const makeUiHost = (chromium: UiHost["Service"], webKit: UiHost["Service"], { track }: Placements) =>
  UiHost.of({
    createUiView: (role) => (role === "overlay" ? webKit.createUiView(role) : track(chromium.createUiView(role))),
    // Each view has to be loaded by the host of the engine that made it.
    loadUi: (view, query) => (isChromium(view) ? chromium : webKit).loadUi(view, query),
    serveUi: (scheme, handler, painter) => {
      // The scheme is served in both engines, since the overlay is WebKit's and the other views
      // are Chromium's; `painter` goes to Chromium alone.
      chromium.serveUi(scheme, handler, painter)
      webKit.serveUi(scheme, handler)
    },
    messages: (channel) => Stream.merge(chromium.messages(channel), webKit.messages(channel)),
  })

const makeTrial = (createWebKit: (session: Session) => View, halvesOf: HalvesOf): EngineTrialForm => ({
  current: "Hybrid",
  isChromium,
  createWebKit,
  carryCookies: (session, url, to, mode) => {
    const { chromium, webKit } = halvesOf(session)
    // `to` names the receiving engine, so the cookies come from the other one: for "WebKit" they
    // go from Chromium's half to WebKit's.
    return to === "WebKit" ? carryCookies(chromium, webKit, url, mode) : carryCookies(webKit, chromium, url, mode)
  },
})

/** Shows chosen sites in WebKit, in the same windows as Chromium's pages. Throws when the module can't be had. */
export const connectWebKit = (module: WebKitModule, root: string, persistent: boolean) => {
  const makeServices = Effect.gen(function* () {
    const { chromium: program, makeKeyRunner } = yield* ChromiumPlatform
    const [chromium, ui, host] = yield* Effect.all([Engine, UiHost, WindowHost])
    const { transport, receive } = webKitTransport(
      (line) => send(line),
      () => {},
      makeKeyRunner,
    )
    // Has to come before the first command, or the module's replies would still go to the empty
    // function.
    hear = receive
    send(JSON.stringify({ op: "assets", path: program.interfaceFiles }))
    // Extensions take a page for Chromium's when its id is above zero; the step of -1 keeps
    // WebKit's pages on the other side.
    const webKit = yield* makePortablePlatform({ transport, root, idStep: -1, persistent })
    const placements = makePlacements()
    const { engine, halvesOf } = makeEngine(chromium, webKit.engine, placements)
    // The window goes along as the second argument, since these commands are for one of Chromium's
    // windows.
    const createWindow: WindowHost["Service"]["createWindow"] = (options) =>
      mixedWindow(host.createWindow(options), placements, (stack, window) => send(JSON.stringify(stack), window))
    return Context.make(Engine, engine).pipe(
      Context.add(UiHost, makeUiHost(ui, webKit.uiHost, placements)),
      Context.add(WindowHost, { ...host, createWindow }),
      Context.add(EngineTrial, makeTrial(webKit.engine.createPageView, halvesOf)),
    )
  })
  // Stands in until the services are made; a line that arrives earlier is dropped. `connect` gets
  // a wrapper around it, so the later assignment takes effect.
  let hear = (_line: string) => {}
  // Runs at the call, not when the layer is built, so a failing module throws straight to the
  // caller.
  const send = module.connect((line) => hear(line))
  // `hostedDocuments` is built on the joined services, and both come out of the layer; Chromium's
  // own serve just to make them.
  return Layer.provideMerge(hostedDocuments, Layer.provide(Layer.effectContext(makeServices), chromiumServices))
}
