import { setTimeout as wait } from "node:timers/promises"
import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { NativePage } from "../page.ts"
import { findSilentProcess } from "./renderer-process.ts"

const EVERY_MS = 4_000
/** How long a page on screen may stay silent before its user hears of it. */
const PATIENCE_MS = 8_000
/** For a user who is about to leave the page. */
const SHORT_PATIENCE_MS = 5_000
const COMMAND_PATIENCE_MS = 200

interface Asked {
  readonly timer: NodeJS.Timeout
  isHanging: boolean
}

/** The debugger, the print preview and a dialog, also one of another page in the same process, all stop a page. */
const waitsForUser = async (page: NativePage): Promise<boolean> => {
  const { pages } = page
  if (pages.developerTools.isOpen(page) || pages.all.some(({ dialogs }) => dialogs.isOpen)) return true
  const targets = await unlessGone(pages.devtools.browser.send("Target.getTargets"))
  return targets?.targetInfos.some(({ url }) => url.startsWith("chrome://print")) ?? false
}

/** Chromium holds back every command to a page that is about to leave its document: the window can still reach it. */
const hearFrom = async ({ session, host, name }: ControlledFrame): Promise<void> => {
  const answer = unlessGone(session.send("Runtime.getIsolateId", undefined, { timeout: 0 }))
  const isHeard = answer.then(() => true)
  if (await Promise.race([isHeard, wait(COMMAND_PATIENCE_MS, false, { ref: false })])) return
  await Promise.race([answer, unlessGone(host.call("pages.ping", { frame: name }, { timeout: 0 }))])
}

/** Whether the page leaves us without an answer. */
export const isHanging = async (page: NativePage): Promise<boolean> => {
  const { frame } = page
  if (frame === undefined || frame.session.isCrashed || !page.navigation.hasDocument || page.dialogs.isOpen)
    return false
  const isSilent = await Promise.race([hearFrom(frame), wait(SHORT_PATIENCE_MS, true, { ref: false })])
  return isSilent === true && !(await waitsForUser(page))
}

/** Notices pages on screen that stopped answering. */
export class HangWatch {
  readonly #asked = new Map<NativePage, Asked>()

  constructor(pages: () => ReadonlyArray<NativePage>) {
    setInterval(() => {
      for (const page of pages()) if (page.isShown && !this.#asked.has(page)) void this.#ask(page)
    }, EVERY_MS).unref()
  }

  /** The page's renderer or its frame is gone, and no answer will come. */
  forget(page: NativePage): void {
    clearTimeout(this.#asked.get(page)?.timer)
    this.#asked.delete(page)
  }

  async #ask(page: NativePage): Promise<void> {
    const { frame } = page
    if (frame === undefined || frame.session.isCrashed || !page.navigation.hasDocument) return
    const asked: Asked = { timer: setTimeout(() => void this.#report(page, asked), PATIENCE_MS), isHanging: false }
    asked.timer.unref()
    this.#asked.set(page, asked)
    await hearFrom(frame)
    if (this.#asked.get(page) !== asked) return
    this.forget(page)
    if (asked.isHanging) page.tell({ _tag: "Responsive" })
  }

  async #report(page: NativePage, asked: Asked): Promise<void> {
    const isWaiting = await waitsForUser(page)
    if (this.#asked.get(page) !== asked) return
    asked.isHanging = !isWaiting
    if (isWaiting) return void asked.timer.refresh()
    page.tell({ _tag: "Unresponsive" })
    // It takes a while, and is needed as soon as the user has the page ended.
    if (page.frame && page.navigation.isLeaving) await findSilentProcess(page.pages.devtools, page.frame.tree)
  }
}
