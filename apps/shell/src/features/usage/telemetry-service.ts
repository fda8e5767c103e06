/*
 * Builds the telemetry service out of storage, desktop and engine, and a second layer that exports
 * logs and traces through it. Both use the same endpoint and key, and the exporter sends by the
 * service's `exportFetch`, so consent and scrubbing apply there as well. The export layer needs
 * the service to exist first, since it reads `reports` and `installId` from it.
 */
import { join } from "node:path"
import { Desktop, Engine } from "@ferrune/engine"
import { Context, Effect, Layer } from "effect"
import { loadSaved } from "../../core/storage/saved-file.ts"
import { savedTelemetry } from "../../core/storage/saved-settings.ts"
import { Storage } from "../../core/storage/storage.ts"
import { INGEST_KEY, makeTelemetry, reportsIn, SERVICE, type Telemetry as Telemetries } from "./telemetry.ts"

const EVENTS_ENDPOINT = "https://events.ferrune.invalid"

const endpoint = () => process.env.VESK_EVENTS_URL ?? EVENTS_ENDPOINT

const make = Effect.gen(function* () {
  const storage = yield* Storage
  const desktop = yield* Desktop
  const { runtimeVersions = {} } = yield* Engine
  const userData = desktop.path("userData")
  return yield* makeTelemetry({
    reports: reportsIn(process.env, desktop.isPackaged),
    endpoint: endpoint(),
    version: desktop.version,
    runtimes: runtimeVersions,
    places: { userData, app: desktop.resourcesPath, home: desktop.path("home") },
    load: loadSaved(storage, userData, savedTelemetry),
    save: (saved) => storage.save(join(userData, savedTelemetry.name), savedTelemetry.write(saved)),
    holdQuit: desktop.holdQuit,
    runFork: Effect.runForkWith(yield* Effect.context()),
  })
})

export class Telemetry extends Context.Service<Telemetry, Telemetries>()("vesk/Telemetry") {
  /**
   * The layer's scope also owns the hourly day count that `makeTelemetry` forks, so that loop ends
   * with the layer.
   */
  static readonly layer = Layer.effect(Telemetry, make)
}

/** Sends logs and traces along, scrubbed. Where nothing is reported it loads and does nothing. */
export const telemetryExport = Layer.unwrap(
  Effect.gen(function* () {
    const { reports, version, installId, exportFetch } = yield* Telemetry
    const { isPackaged, holdQuit } = yield* Desktop
    if (!reports) return Layer.empty
    const { Otlp, OtlpExporter } = yield* Effect.promise(() => import("effect/observability"))
    const { FetchHttpClient } = yield* Effect.promise(() => import("effect/http"))
    // Metrics are still exported once an hour, but `exportFetch` answers their address itself and
    // passes none on.
    const exporter = Otlp.layerJson({
      baseUrl: endpoint(),
      headers: { "x-ingest-key": INGEST_KEY },
      resource: {
        serviceName: SERVICE,
        serviceVersion: version,
        attributes: { "deployment.environment": isPackaged ? "production" : "development", "user.id": installId },
      },
      loggerExportInterval: "5 seconds",
      metricsExportInterval: "1 hour",
    })
    // Logs can wait up to 5 seconds for the next export, so the flush is handed to `holdQuit` to
    // get the last ones out.
    const flushAtQuit = Layer.effectDiscard(Effect.map(OtlpExporter.Flusher, ({ flush }) => holdQuit(flush)))
    // Each later `provide` feeds the layers before it. Without the last one the client would use
    // the global fetch, and logs would leave without the consent check and unscrubbed.
    return flushAtQuit.pipe(
      Layer.provideMerge(exporter),
      Layer.provide(FetchHttpClient.layer),
      Layer.provide(Layer.succeed(FetchHttpClient.Fetch, exportFetch)),
    )
  }),
)
