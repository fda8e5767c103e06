import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { type Application, showErrorBox } from "@ferrune/platform"
import { Cause, Effect, Layer } from "effect"

const STARTUP_LOG = "startup-error.log"
const MAX_STRAYS = 20

export const startupFailureMessage = (log?: string): string => {
  const sentence = "Something went wrong as Ferrune Browser was starting, so it has to close."
  return log === undefined ? sentence : `${sentence} What happened is written to ${log}.`
}

const writeStartupLog = (folder: string, details: string): string | undefined => {
  const log = join(folder, STARTUP_LOG)
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    writeFileSync(log, `${new Date().toISOString()}\n${details}\n`, { mode: 0o600 })
    return log
  } catch {
    return undefined
  }
}

/** Says why the browser doesn't start, and ends. */
export const failToStart = (application: Application, details: string): never => {
  const log = writeStartupLog(application.path("logs"), details)
  if (log === undefined) console.error(details)
  showErrorBox("Ferrune could not start", startupFailureMessage(log))
  return application.exit(1)
}

/** Answers true that many times, and then never again. */
export const makeGate = (limit: number): (() => boolean) => {
  let left = limit
  return () => left > 0 && left-- > 0
}

type LogStray = (what: string, cause: Cause.Cause<never>) => void

let logStray: LogStray = (what, cause) => Effect.runSync(Effect.logError(what, cause))

/** Errors that nobody handled are logged, at first, and never end the browser. */
export const catchStrays = (): void => {
  const mayLog = makeGate(MAX_STRAYS)
  const stray = (what: string) => (error: unknown) => {
    if (!mayLog()) return
    try {
      logStray(what, Cause.die(error))
    } catch {
      // There is nothing left to tell it to.
    }
  }
  process.on("uncaughtException", stray("Uncaught exception"))
  process.on("unhandledRejection", stray("Unhandled rejection"))
}

/** Sends stray errors where everything else is logged. */
export const logStrays = Layer.effectDiscard(
  Effect.gen(function* () {
    const run = Effect.runForkWith(yield* Effect.context<never>())
    logStray = (what, cause) => void run(Effect.logError(what, cause))
  }),
)
