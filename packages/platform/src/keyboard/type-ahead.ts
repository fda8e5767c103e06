import { setTimeout as wait } from "node:timers/promises"
import type { HostDocument } from "../host/host-document.ts"
import { opensField } from "./document/take-keys.ts"
import { typeIntoPage } from "./page-keys.ts"
import type { HeldKey } from "./scripts/keys.ts"
import type { KeyPress, Shortcuts } from "./shortcuts.ts"

export type TypingFor = "Field" | "Page"

/** A page that is asked about a shortcut may never answer. */
const UNDECIDED_MS = 5_000
const TYPED_WITHIN_MS = 300

const undecided = new WeakMap<HostDocument, PromiseWithResolvers<TypingFor>>()
const lastRun = new WeakMap<HostDocument, KeyPress>()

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

/** What the application gives the keyboard while it runs a shortcut: its own document with the field, or a page. */
const givenBy = async (host: HostDocument): Promise<string | undefined> => {
  const given = Promise.withResolvers<string | undefined>()
  const stop = host.on<string>("keyboard.given", given.resolve)
  setImmediate(() => given.resolve(undefined))
  const name = await given.promise
  stop()
  return name
}

/** Whom the shortcut leaves the keys to. Those that waited for its field in vain are typed again before any newer one. */
const ownerAfter = async (host: HostDocument): Promise<TypingFor> => {
  const given = await givenBy(host)
  if (given === "views.focus") {
    // The window answers only after it did all that it was told before.
    await host.call("typing.awaitPage")
    return "Field"
  }
  if (given === "pages.focus") {
    const keys = await host.call<ReadonlyArray<HeldKey>>("typing.leave")
    await Promise.race([typeIntoPage(host.session, keys), wait(TYPED_WITHIN_MS)])
  } else host.tell("typing.release")
  return "Page"
}

/** Runs a shortcut. After one that opens a field, what is typed waits in the window until it is let go. */
export const runBeforeTyping = (shortcuts: Shortcuts, press: KeyPress, host: HostDocument | undefined): boolean => {
  if (host === undefined || !opensField(press)) return shortcuts.run(press, host)
  expectTyping(host, press)
  host.tell("typing.begin")
  lastRun.set(host, press)
  ownerAfter(host)
    .then((owner) => lastRun.get(host) === press && decideTyping(host, press, owner))
    .catch((cause: unknown) => {
      if (!host.isClosed) console.error("What was typed ahead is lost", cause)
    })
  return shortcuts.run(press, host)
}
