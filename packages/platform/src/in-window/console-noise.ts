import { emit } from "./registry.ts"

/** In characters; a line weighs much more than its text. */
const LOUD = 300_000
const LINE = 10_000
const PAUSE_MS = 100

let weight = 0
let toldAt = Number.NEGATIVE_INFINITY

// The main process hears nothing of pages' consoles, and would sleep through a flood of lines. Any word wakes it.
addEventListener(
  "consolemessage",
  (event) => {
    weight += LINE + (event as Event & { message: string }).message.length
    if (weight < LOUD || performance.now() - toldAt < PAUSE_MS) return
    ;[weight, toldAt] = [0, performance.now()]
    emit("pages.loud")
  },
  true,
)
