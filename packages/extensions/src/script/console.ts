/*
 * Wraps the console's methods so that they still write as before and also report, and listens for
 * errors and rejections that nothing handled. Reports collect in `waiting` and go out together:
 * the first one starts a timer, and `tell` empties the list when it fires.
 */
import type { Call } from "./calls.ts"

/** Where a script runs, as those who develop the extension know it. */
type Place = "worker" | "page" | "content-script"
export type Logged = readonly [level: string, message: string, source: string, line: number]

const LEVELS = { debug: "debug", log: "info", info: "info", warn: "warning", error: "error", trace: "info" } as const
const MOST_CHARACTERS = 5_000
const MOST_TOGETHER = 200
const TOGETHER_MS = 200

const textOf = (value: unknown): string => {
  if (typeof value === "string") return value
  if (value instanceof Error) return value.stack ?? String(value)
  try {
    // `JSON.stringify` gives undefined for a function or for undefined, and throws on a cycle or a
    // BigInt. Both cases fall back to `String`.
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value)
  }
}

/** The place in a line of a stack. */
const placeIn = (line: string | undefined): readonly [source: string, line: number] => {
  const [, source = "", number = 0] = /((?:https?|chrome-extension):\/\/.*?):(\d+):\d+\)?$/.exec(line ?? "") ?? []
  return [source, Number(number)]
}

/** Tells the main process what the extension's scripts write to their console, and what they fail with. */
export const reportConsole = (call: Call, place: Place): void => {
  let waiting: Array<Logged> = []
  const tell = () => {
    const logged = waiting
    waiting = []
    call("console.log", [place, logged]).catch(() => {})
  }
  const report = (level: string, message: string, [source, line]: readonly [string, number]) => {
    // When the list is full the oldest report goes, so the latest ones survive a flood.
    if (waiting.length === MOST_TOGETHER) waiting.shift()
    if (waiting.push([level, message.slice(0, MOST_CHARACTERS), source, line]) === 1) setTimeout(tell, TOGETHER_MS)
  }
  for (const [name, level] of Object.entries(LEVELS)) {
    const write = console[name as keyof typeof LEVELS].bind(console)
    console[name as keyof typeof LEVELS] = (...values: ReadonlyArray<unknown>) => {
      write(...values)
      report(level, values.map(textOf).join(" "), placeIn(new Error().stack?.split("\n")[2]))
    }
  }
  addEventListener("error", ({ message, error, filename, lineno }) =>
    report("error", error instanceof Error ? textOf(error) : message, [filename, lineno]),
  )
  addEventListener("unhandledrejection", ({ reason }) =>
    report("error", `Uncaught (in promise) ${textOf(reason)}`, placeIn(reason?.stack?.split("\n")[1])),
  )
}
