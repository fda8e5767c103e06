/*
 * Builds the `Engine` service on top of the native objects of `ChromiumPlatform`. Most of its
 * members come from the maker functions of neighbouring modules, which are given the platform or
 * the part they need. The certificate questions, the exits of processes and the guard of programs
 * are wired to native objects that the whole engine shares.
 */
import { Engine, type ProcessGone } from "@ferrune/engine"
import { captureTop, ProcessExits } from "@ferrune/platform"
import { Effect, Layer, Queue, Stream } from "effect"
import { handleCertificates } from "./certificates.ts"
import { ChromiumPlatform } from "./chromium-platform.ts"
import { makeConfinedViews } from "./confined-view.ts"
import { makeOffscreenPages } from "./offscreen-page.ts"
import { viewOf } from "./page-view.ts"
import { pageOf } from "./pages.ts"
import { makeScriptHosts } from "./script-host.ts"
import { createSession, nativeSession } from "./session.ts"
import { followWidevine } from "./widevine.ts"

/**
 * Every run of the stream adds a listener of its own and takes it away at the end. Exits from
 * before that aren't replayed.
 */
const processesGone = (exits: ProcessExits): Stream.Stream<ProcessGone> =>
  Stream.callback<ProcessGone>((queue) =>
    Effect.acquireRelease(
      Effect.sync(() => exits.on("exit", (exit) => void Queue.offerUnsafe(queue, exit))),
      (stop) => Effect.sync(stop),
    ),
  )

export const engineLayer = Layer.effect(
  Engine,
  Effect.gen(function* () {
    const platform = yield* ChromiumPlatform
    const { chromium, windows, pages, sessions } = platform
    // This gives a function and not a value, so the getter below can ask again at each read.
    const widevine = yield* followWidevine(windows)
    return Engine.of({
      runtimeVersions: {
        shellRuntime: process.versions.node,
        // A getter, so the version is read when someone asks and not while the layer is built.
        get chromium() {
          return chromium.version
        },
      },
      get version() {
        return `Chromium ${chromium.version}`
      },
      processesGone: processesGone(new ProcessExits(chromium)),
      capabilities: {
        extensions: true,
        isolatedWorlds: true,
        pictureInPicture: true,
        get widevine() {
          return widevine()
        },
      },
      automation: {
        createOffscreenPage: makeOffscreenPages(platform),
        createScriptHost: makeScriptHosts(platform),
      },
      // There is one guard for all pages, and a later call replaces the earlier one.
      guardPrograms: (mayRequest) => {
        pages.programGuard = mayRequest
      },
      createPageView: (session) => {
        const native = pages.create(nativeSession(session).partition)
        return viewOf(native.view, pageOf(native), (width, height) => captureTop(native, width, height))
      },
      ...makeConfinedViews(platform),
      createSession: createSession(platform),
      handleCertificates: handleCertificates(sessions.certificates),
    })
  }),
)
