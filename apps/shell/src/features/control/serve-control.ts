import { join } from "node:path"
import { ControlRpcs, discoveryFile, shownAddress, socketPath } from "@ferrune/control"
import { Desktop, Engine } from "@ferrune/engine"
import { Effect, FiberHandle, FiberSet, Layer, Queue, Semaphore, Stream } from "effect"
import * as RpcSerialization from "effect/rpc/RpcSerialization"
import * as RpcServer from "effect/rpc/RpcServer"
import { Storage } from "../../core/storage/storage.ts"
import { makePages } from "../driving/page-driver.ts"
import { readAgentSites } from "./agent-sites.ts"
import { makeApprovals } from "./approvals.ts"
import { Browser, type BrowserInterface } from "./browser-interface.ts"
import { makeFileKeeper } from "./chosen-files.ts"
import type { AnsweredRequest, Handler } from "./handlers/handler.ts"
import { makeHandlers } from "./handlers/handlers.ts"
import { makePageGuard } from "./page-guard.ts"
import { makePopups } from "./popups.ts"
import { makeRoad, type Road } from "./road.ts"
import { prepareSocketFolder, publishSocket } from "./socket-folder.ts"
import { socketServer } from "./socket-server.ts"
import { wireFormat } from "./wire-format.ts"

const DRIVEN_IDLE_MS = 10 * 60_000
const SWEEP_MS = 60_000

/** The state as agents see it, now and after each change; a client that reads slowly gets the latest one. */
const watchState = (browser: BrowserInterface, road: Road, client: number) =>
  Stream.callback<ReturnType<BrowserInterface["agentState"]>>(
    (queue) =>
      Effect.gen(function* () {
        yield* road.enterBrowser(client, "watch")
        const tell = () => void Queue.offerUnsafe(queue, browser.agentState())
        tell()
        yield* Effect.acquireRelease(
          Effect.sync(() => browser.onChange(tell)),
          (stop) => Effect.sync(stop),
        )
      }),
    { bufferSize: 1, strategy: "sliding" },
  )

/** Lets agents use the browser over a private socket, for as long as agent control is on. */
export const serveControl = Effect.gen(function* () {
  const [browser, desktop, storage, engine] = yield* Effect.all([Browser, Desktop, Storage, Engine])
  const runFork = yield* FiberSet.makeRuntime<never>()
  const userData = desktop.path("userData")
  const socket = socketPath(userData, process.pid)
  const discovery = discoveryFile(userData)

  const popups = yield* Effect.acquireRelease(
    Effect.sync(() => makePopups(browser)),
    ({ dispose }) => Effect.sync(dispose),
  )
  const readSites = readAgentSites(userData)
  const approvals = makeApprovals({
    ask: desktop.ask,
    window: browser.window,
    readSites,
    extensionAt: browser.extensionAt,
  })
  const driver = makePages({
    pageOf: (tab) => browser.wakePage(tab) ?? popups.pageOf(tab),
    runFork,
    mayRead: approvals.mayRead,
  })
  const pageGuard = makePageGuard(approvals.guardSite)
  engine.guardPrograms?.(pageGuard.mayRequest)
  const road = makeRoad({ browser, driver, popups, approvals, pageGuard, storage, userData })
  const fileKeeper = makeFileKeeper(join(userData, "Agent Uploads"))
  yield* fileKeeper.clear
  const means = { browser, driver, popups, approvals, road, fileKeeper, desktop, automation: engine.automation }

  const handlers = Object.entries(makeHandlers(means)).map(([name, handle]) => [
    name,
    (payload: never, { client }: { readonly client: { readonly id: number } }) =>
      (handle as Handler<AnsweredRequest>)(payload, client.id),
  ])
  const handlersLayer = ControlRpcs.toLayer({
    ...Object.fromEntries(handlers),
    watch: (_: unknown, { client }: { readonly client: { readonly id: number } }) =>
      watchState(browser, road, client.id),
  } as never)

  const discoveryLayer = Layer.effectDiscard(publishSocket(storage, socket, discovery))
  const serverLayer = RpcServer.layer(ControlRpcs, {
    disableFatalDefects: true,
    disableTracing: true,
    onDisconnect: (client) => Effect.sync(() => road.leave(client)),
  }).pipe(
    Layer.provide(RpcServer.layerProtocolSocketServer),
    Layer.provide(handlersLayer),
    Layer.provide(Layer.succeed(RpcSerialization.RpcSerialization, wireFormat)),
  )
  const running = Layer.launch(Layer.mergeAll(discoveryLayer, serverLayer).pipe(Layer.provide(socketServer(socket))))

  const server = yield* FiberHandle.make()
  const turn = yield* Semaphore.make(1)

  const leaveAll = Effect.andThen(
    Effect.sync(() => road.leaveAll()),
    road.releaseAll,
  )
  const start = prepareSocketFolder(socket).pipe(
    Effect.andThen(
      FiberHandle.run(
        server,
        running.pipe(
          Effect.tapError((cause) => Effect.logWarning("Agent control stopped", cause)),
          Effect.ensuring(leaveAll),
        ),
      ),
    ),
    Effect.catch((cause) => Effect.logWarning(`Agent control cannot use ${socket}`, cause)),
  )
  const stop = FiberHandle.clear(server)

  let wasOn = browser.agentControlOn()
  const followSwitch = () => {
    if (browser.agentControlOn() === wasOn) return
    wasOn = !wasOn
    runFork(turn.withPermit(Effect.suspend(() => (wasOn ? start : stop))))
  }
  const restart = Effect.gen(function* () {
    yield* stop
    yield* road.releaseAll
    if (wasOn) yield* start
  })

  browser.onDownload((page, url) => {
    const detail = `From ${shownAddress(road.starterOf(page, url))}`
    const question = { kind: "download", message: "Let an agent download a file?", detail }
    const questions = Effect.andThen(approvals.guardSite(url), approvals.approve(question))
    return Effect.match(questions, { onSuccess: () => true, onFailure: () => false })
  })
  if (wasOn) yield* turn.withPermit(start)
  yield* Effect.acquireRelease(
    Effect.sync(() => [browser.onChange(followSwitch), browser.onStopAgents(() => runFork(turn.withPermit(restart)))]),
    (stops) => Effect.sync(() => stops.forEach((stopListening) => stopListening())),
  )
  yield* Effect.forever(Effect.delay(road.releaseIdle(DRIVEN_IDLE_MS), SWEEP_MS))
})
