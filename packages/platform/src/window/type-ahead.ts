import { setTimeout as wait } from "node:timers/promises"
import { opensField } from "../host/document/take-keys.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { KeyPress, Shortcuts } from "./shortcuts.ts"

export type TypingFor = "Field" | "Page"

/** A field that is there already is given the keyboard at once, or not again. */
const STAYS_MS = 30
/** On a busy machine the application takes its time to open a field. */
const OPENS_WITHIN_MS = 1_000
/** A page that is asked about a shortcut may never answer. */
const UNDECIDED_MS = 5_000

const undecided = new WeakMap<HostDocument, PromiseWithResolvers<TypingFor>>()

/** Whom the keys typed in this window are meant for. Waits while a shortcut that opens a field is on its way. */
export const typingFor = async (host: HostDocument): Promise<TypingFor> => undecided.get(host)?.promise ?? "Page"

export const decideTyping = (host: HostDocument, press: KeyPress, owner: TypingFor): void => {
  if (!opensField(press)) return
  undecided.get(host)?.resolve(owner)
  undecided.delete(host)
}

/** A shortcut went down, which the page may still use itself. */
export const expectTyping = (host: HostDocument, press: KeyPress): void => {
  if (!opensField(press) || undecided.has(host)) return
  const decision = Promise.withResolvers<TypingFor>()
  undecided.set(host, decision)
  setTimeout(() => undecided.get(host) === decision && decideTyping(host, press, "Page"), UNDECIDED_MS).unref()
}

/** Settles when the application has given the keyboard to a document of its own, or has one with a field. */
const fieldOpens = async (host: HostDocument): Promise<void> => {
  const given = Promise.withResolvers<void>()
  const stop = host.on("keyboard.given", (name) => name === "views.focus" && given.resolve())
  const stays = wait(STAYS_MS).then(() => host.call<boolean>("typing.hasField"))
  await Promise.race([given.promise, stays.then((hasField) => (hasField ? undefined : wait(OPENS_WITHIN_MS)))])
  stop()
}

/** Runs a shortcut. After one that opens a field, what is typed waits in the window until it is let go. */
export const runBeforeTyping = (shortcuts: Shortcuts, press: KeyPress, host: HostDocument | undefined): boolean => {
  if (host === undefined || !opensField(press)) return shortcuts.run(press, host)
  expectTyping(host, press)
  host.tell("typing.begin")
  // The window answers only after it did all that it was told before.
  fieldOpens(host)
    .then(() => host.call("typing.awaitPage"))
    .then(() => decideTyping(host, press, "Field"))
    .catch((cause: unknown) => {
      if (!host.isClosed) console.error("What was typed ahead is lost", cause)
    })
  return shortcuts.run(press, host)
}
