import { type ChildProcess, spawn } from "node:child_process"
import { setTimeout as wait } from "node:timers/promises"
import { ageOfProcess, type ProcessorTime, timeOfThread, workOfRenderers } from "../../chromium/processor-time.ts"
import { signalProcess } from "../../chromium/signal-process.ts"
import type { HostDocument } from "../../host/host-document.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { Windows } from "../../window/windows.ts"
import { readProcessId } from "./renderer-process.ts"

const LOOK_MS = 100
/** The system counts in steps of its own. */
const ENOUGH_MS = 90
const LONGEST_LOOK_MS = 3_000
/** A flood that Chromium doesn't tell of, as of cookies, piles up little meanwhile. */
const LONGEST_REST_MS = 4_000
/** A page that opens keeps Chromium busy too, and the windows answer all the same. */
const ANSWERS_AT_ONCE_MS = 50
/** For so long the windows answer nothing before any process is held. */
const SILENCE_MS = 400
const SETTLES_MS = 5_000
/** Of a processor's time. */
const BUSY_SHARE = 0.5
/** Of what the system tells of a process's start. */
const AGE_PRECISION_MS = 50
const TURN_MS = 20
/** Work that a turn may leave behind for Chromium and still count as calm. */
const CALM_MS = 15
/** Calm turns that a process owes before it runs freely again: at first, for each turn that wasn't, and at most. */
const OWED_TURNS = { first: 2, more: 5, most: 30 }
/** A process is ended when its single turns stall the windows for that long, that often. */
const STALL_MS = 1_000
const MAX_STALLS = 3
const PATIENCE_MS = 30_000

interface Held {
  turnsLeft: number
  stalls: number
}

/** Lets held processes go on when this one ends, however that happens: they would not notice Chromium's end. */
const startKeeper = (chromiumId: number): ChildProcess =>
  spawn("/bin/sh", ["-c", `read _; kill -s CONT -- -${chromiumId}`], {
    stdio: ["pipe", "ignore", "ignore"],
    detached: true,
  }).on("error", (cause) => console.error("A held page has no keeper", cause))

/** What Chromium's main thread did for a moment. */
interface Moment {
  /** The time that it could have run. On a crowded machine that is less than has passed. */
  readonly had: number
  readonly isBusy: boolean
}

/**
 * Chromium queues whatever a page sends it without limit, and much of it, console lines above all, once more for the window.
 * A page writes faster than both read, and everything else waits behind, our commands to stop it included. So the system
 * holds the page's process while they catch up, and it runs in short turns until it is calm. The page loses only time.
 */
export class FloodBrake {
  readonly #windows: Windows
  readonly #held = new Map<number, Held>()
  readonly #windowProcesses = new WeakMap<HostDocument, number | undefined>()
  #keeper: ChildProcess | undefined

  constructor(windows: Windows) {
    this.#windows = windows
    if (process.platform === "linux") void this.#watch()
  }

  get #hosts(): ReadonlyArray<HostDocument> {
    return this.#windows.all.flatMap(({ host }) => (host && !host.isClosed ? [host] : []))
  }

  /**
   * Every flood goes through Chromium's main thread. While that has little to do, no other process is asked anything,
   * and while Chromium tells of nothing, it is hardly looked at.
   */
  async #watch(): Promise<void> {
    while (!this.#windows.chromium.isStopping) {
      const stirred = Promise.withResolvers<void>()
      this.#windows.chromium.devtools.onEvent = stirred.resolve
      const { isBusy } = await this.#observe()
      for (const host of this.#hosts) if (!this.#windowProcesses.has(host)) void this.#identify(host)
      if (isBusy) {
        await this.#catchUp()
        await this.#giveTurns()
      } else {
        const rest = setTimeout(stirred.resolve, LONGEST_REST_MS).unref()
        await stirred.promise
        clearTimeout(rest)
      }
    }
  }

  get #chromiumTime(): ProcessorTime {
    return timeOfThread(this.#windows.chromium.processId ?? 0)
  }

  /**
   * Where many programs want the processors, every process seems busy and none answers: so Chromium and the windows get
   * as long as their work takes there.
   */
  async #observe(): Promise<Moment> {
    const ids = [
      this.#windows.chromium.processId ?? 0,
      ...this.#hosts.map((host) => this.#windowProcesses.get(host) ?? 0),
    ]
    const [since, before] = [performance.now(), ids.map((id) => timeOfThread(id))]
    for (;;) {
      await wait(LOOK_MS, undefined, { ref: false })
      const passed = performance.now() - since
      const spent = ids.map((id, nth) => {
        const { ran, waited } = timeOfThread(id)
        return { ran: ran - before[nth]!.ran, had: passed - (waited - before[nth]!.waited) }
      })
      const had = Math.min(...spent.map((thread) => thread.had))
      if (had < ENOUGH_MS && passed < LONGEST_LOOK_MS) continue
      const [chromium] = spent
      return { had, isBusy: had >= ENOUGH_MS && chromium!.ran > chromium!.had * BUSY_SHARE }
    }
  }

  async #identify(host: HostDocument): Promise<void> {
    this.#windowProcesses.set(host, undefined)
    const id = await unlessGone(readProcessId(host.session))
    if (id === undefined) this.#windowProcesses.delete(host)
    else this.#windowProcesses.set(host, id)
    await unlessGone(host.session.send("DOM.disable"))
  }

  /**
   * Waits until the windows have done what is queued for them now, and holds the processes that keep busy meanwhile. A
   * window that has just opened is silent because it has enough to do itself.
   */
  async #catchUp(): Promise<void> {
    const settled = this.#windows.all.filter(({ openingSince }) => performance.now() - openingSince > SETTLES_MS)
    const answers = settled.flatMap(({ host }) =>
      host && !host.isClosed
        ? [unlessGone(host.session.send("Runtime.getIsolateId", {}, { timeout: PATIENCE_MS }))]
        : [],
    )
    const answered = Promise.all(answers).then(() => undefined)
    const isLate = wait(ANSWERS_AT_ONCE_MS, true, { ref: false })
    if (!(await Promise.race([answered, isLate]))) return
    const { processId = 0 } = this.#windows.chromium
    let silence = { had: 0, before: workOfRenderers(processId) }
    for (;;) {
      const moment = await Promise.race([answered, this.#observe()])
      if (moment === undefined) return
      silence = { ...silence, had: silence.had + moment.had }
      if (moment.isBusy && silence.had < SILENCE_MS) continue
      if (moment.isBusy) this.#holdBusy(silence.had, silence.before)
      silence = { had: 0, before: workOfRenderers(processId) }
    }
  }

  #holdBusy(had: number, before: ReadonlyMap<number, number>): void {
    for (const [id, now] of workOfRenderers(this.#windows.chromium.processId ?? 0))
      if (now - (before.get(id) ?? now) > had * BUSY_SHARE) this.#hold(id)
  }

  /** The process of a window that is still opening can't be asked for yet. It is no older than the window. */
  #mayOpenWindow(id: number): boolean {
    const opening = this.#windows.all.filter(({ host }) => host === undefined).map(({ openingSince }) => openingSince)
    return opening.length > 0 && performance.now() - ageOfProcess(id) > Math.min(...opening) - AGE_PRECISION_MS
  }

  #hold(id: number): void {
    const spared = this.#hosts.map((host) => this.#windowProcesses.get(host))
    if (this.#held.has(id) || spared.includes(id) || spared.includes(undefined) || this.#mayOpenWindow(id)) return
    this.#held.set(id, { turnsLeft: OWED_TURNS.first, stalls: 0 })
    signalProcess(id, "SIGSTOP")
    this.#keeper ??= startKeeper(this.#windows.chromium.processId ?? 0)
  }

  /** One at a time, which shows whose work it is that piles up. */
  async #giveTurns(): Promise<void> {
    while (this.#held.size > 0) for (const [id, held] of this.#held) await this.#giveTurn(id, held)
  }

  async #giveTurn(id: number, held: Held): Promise<void> {
    signalProcess(id, "SIGCONT")
    await wait(TURN_MS)
    if (!signalProcess(id, "SIGSTOP")) return this.#release(id)
    const isCalm = await this.#judgeTurn(held)
    held.turnsLeft = Math.min(held.turnsLeft + (isCalm ? -1 : OWED_TURNS.more), OWED_TURNS.most)
    if (held.stalls === MAX_STALLS) {
      console.warn("A page that held up the windows again and again was ended")
      signalProcess(id, "SIGKILL")
    }
    if (held.turnsLeft === 0) this.#release(id)
  }

  async #judgeTurn(held: Held): Promise<boolean> {
    const left = await this.#workLeft()
    if (left <= CALM_MS) return true
    // The windows get time for their user. If Chromium has much to do after that too, it wasn't the turn's doing.
    await wait(Math.min(left, STALL_MS))
    if ((await this.#workLeft()) > left / 4) return true
    if (left > STALL_MS) held.stalls++
    return false
  }

  async #workLeft(): Promise<number> {
    const before = this.#chromiumTime.ran
    await this.#catchUp()
    return this.#chromiumTime.ran - before
  }

  #release(id: number): void {
    signalProcess(id, "SIGCONT")
    this.#held.delete(id)
    if (this.#held.size > 0) return
    this.#keeper?.kill()
    this.#keeper = undefined
  }
}
