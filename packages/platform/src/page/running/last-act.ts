import type { RequestGuard } from "@ferrune/engine"
import type { PausedRequest } from "../navigation/interception.ts"
import type { NativePage } from "../page.ts"

/** Those who are to agree to what a program does. */
export type Doing = ReadonlySet<RequestGuard>

/** A program acted in another page, which may have this one do something. */
interface Leading {
  readonly doing: Doing
  /** Where it acted, when that page can lead this one itself. */
  readonly from?: string
  readonly until: number
}

/** Documents and the main process round their times. */
const ROUNDED_MS = 2
const MAX_REMEMBERED = 50
/** A page does at once what another one of its site tells it. */
const TOLD_WITHIN_MS = 10_000

/** A program's press that was on its way in that time. */
interface Press {
  readonly from: number
  until: number
  /** With the right button. */
  readonly isForMenu: boolean
}

const hostOf = (url: string): string | undefined => URL.parse(url)?.hostname

/**
 * Whose doing it is what a page does. What follows from a program's act is the program's, in whatever frame or window it happens
 * and however much later; what follows from the user's own press is the user's. So the last act in the page counts, and a window
 * begins with what counted where it was opened.
 *
 * Chromium doesn't tell which page leads another one. So an act counts also in the pages that can be led from there, until the user
 * does something in one of them.
 */
export class LastAct {
  readonly #page: NativePage
  /** Those who do something with the page just now, and answer for what it leads to. */
  readonly guards = new Set<RequestGuard>()
  #doing: Doing | undefined
  #leading: Leading | undefined
  /** When a program's presses were on their way. */
  #presses: ReadonlyArray<Press> = []

  constructor(page: NativePage) {
    this.#page = page
  }

  /** Nothing when it is the user's. */
  get doing(): Doing | undefined {
    return this.#leading && performance.now() < this.#leading.until ? this.#leading.doing : this.#doing
  }

  set doing(doing: Doing | undefined) {
    this.#doing = doing
    this.#follow(undefined)
  }

  /** The user's other tabs of a site keep their service workers while a program acts there. */
  get isGuarded(): boolean {
    return this.#doing !== undefined || this.#leading?.from !== undefined
  }

  /** Who only scrolls or moves the pointer leads no other page. */
  byProgram(isPress = true): void {
    this.doing = this.guards
    if (isPress) this.#reach()
    this.#listen()
  }

  byUser(): void {
    this.doing = undefined
    for (const { lastAct } of this.#page.pages.ledFrom(this.#page)) lastAct.#follow(undefined)
  }

  /** Sends a program's press, of which the page tells as of any other. */
  async press<Answer>(send: () => Promise<Answer>, isForMenu = false): Promise<Answer> {
    this.byProgram()
    const press = { from: Date.now(), until: Number.POSITIVE_INFINITY, isForMenu }
    this.#presses = [...this.#presses, press].slice(-MAX_REMEMBERED)
    try {
      return await send()
    } finally {
      press.until = Date.now()
    }
  }

  /** A menu is due for what was pressed then. */
  isProgramsMenu(time: number): boolean {
    return this.#pressesAt(time).some(({ isForMenu }) => isForMenu)
  }

  /** Something was pressed in the page then: tells who did it, and remembers. */
  isUsers(time: number): boolean {
    const isPrograms = this.#pressesAt(time).length > 0
    if (isPrograms) this.#listen()
    else this.byUser()
    return !isPrograms
  }

  /** Where the page is that asks for a document, as far as that is certain. One that loads anew names the page before it. */
  askerOf({ url, method, headers }: PausedRequest, own: string): string {
    const { Referer: named } = headers
    const leader = this.#leading?.from
    if (leader === undefined || (url === own && method === "GET")) return own
    return named !== undefined && hostOf(named) === hostOf(url) ? named : leader
  }

  #pressesAt(time: number): ReadonlyArray<Press> {
    return this.#presses.filter(({ from, until }) => from - ROUNDED_MS <= time && time <= until + ROUNDED_MS)
  }

  #reach(): void {
    const { pages, url: from } = this.#page
    const now = performance.now()
    const doing = this.guards
    for (const { lastAct } of pages.ledFrom(this.#page))
      lastAct.#follow({ doing, from, until: Number.POSITIVE_INFINITY })
    for (const { lastAct, actedAt } of pages.toldFrom(this.#page))
      if (now - actedAt > TOLD_WITHIN_MS && lastAct.#leading?.from === undefined)
        lastAct.#follow({ doing, until: now + TOLD_WITHIN_MS })
  }

  #follow(leading: Leading | undefined): void {
    this.#leading = leading
    // What a program loads counts as the user's for a moment.
    queueMicrotask(() => this.#page.guard())
    if (leading !== undefined) this.#listen()
  }

  /** To the first key that the user presses from now on. */
  #listen(): void {
    const { frame, frames } = this.#page
    for (const each of frames) frame?.tree.send(each, "programActed")
  }
}
