import type { Logged } from "../shared/sent.ts"
import type { Call } from "./calls.ts"

/** Where a script runs, as those who develop the extension know it. */
type Place = "worker" | "page" | "content-script"

const LEVELS = {
  debug: "debug",
  log: "info",
  info: "info",
  warn: "warning",
  error: "error",
  trace: "info",
  dir: "info",
  table: "info",
  group: "info",
  groupCollapsed: "info",
} as const
const MOST_CHARACTERS = 5_000
const MOST_TOGETHER = 200
const TOGETHER_MS = 200

/** What runs before the extension's own scripts. */
const OWN_FILE = /\/ferrune-[\w-]+\.js/
const withoutOwn = (stack: string): string =>
  stack
    .split("\n")
    .filter((line) => !OWN_FILE.test(line))
    .join("\n")

const textOf = (value: unknown): string => {
  if (typeof value === "string") return value
  if (value instanceof Error) return withoutOwn(value.stack ?? String(value))
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value)
  }
}

/** As the console shows it: a text that comes first may say where the other values go, and how they look. */
export const messageOf = ([first, ...rest]: ReadonlyArray<unknown>): string => {
  if (typeof first !== "string") return [first, ...rest].map(textOf).join(" ")
  const text = first.replace(/%([sdifoOc%])/g, (directive, kind: string) => {
    if (kind === "%" || rest.length === 0) return kind === "%" ? "%" : directive
    const value = rest.shift()
    return kind === "c" ? "" : textOf(value)
  })
  return [text, ...rest.map(textOf)].join(" ")
}

/** The first place in a stack that is the extension's. */
const placeIn = (stack: string | undefined): readonly [source: string, line: number] => {
  const [, source = "", number = 0] =
    /((?:https?|chrome-extension):\/\/.*?):(\d+):\d+\)?$/m.exec(withoutOwn(stack ?? "")) ?? []
  return [source, Number(number)]
}

/** Where the console was written to, else where what was written comes from. */
const placeOf = (values: ReadonlyArray<unknown>): ReturnType<typeof placeIn> => {
  const here = placeIn(new Error().stack)
  return here[0] === "" ? placeIn(values.find((value) => value instanceof Error)?.stack) : here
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
    if (waiting.length === MOST_TOGETHER) waiting.shift()
    if (waiting.push([level, message.slice(0, MOST_CHARACTERS), source, line]) === 1) setTimeout(tell, TOGETHER_MS)
  }
  for (const [name, level] of Object.entries(LEVELS)) {
    const write = console[name as keyof typeof LEVELS].bind(console)
    console[name as keyof typeof LEVELS] = (...values: ReadonlyArray<unknown>) => {
      write(...values)
      report(level, messageOf(values), placeOf(values))
    }
  }
  const { assert } = console
  console.assert = (isTrue, ...values) => {
    assert.call(console, isTrue, ...values)
    if (!isTrue) report("error", `Assertion failed: ${messageOf(values)}`, placeOf(values))
  }
  addEventListener("error", ({ message, error, filename, lineno }) =>
    report("error", error instanceof Error ? textOf(error) : message, [filename, lineno]),
  )
  addEventListener("unhandledrejection", ({ reason }) =>
    report("error", `Uncaught (in promise) ${textOf(reason)}`, placeIn(reason?.stack)),
  )
}
