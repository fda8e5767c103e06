import type { Marks } from "../../shared/found-text.ts"
import { ownGlobal } from "../../shared/own-global.ts"
import type { FromPage, ToPage } from "../../shared/page-channels.ts"

type Message = { readonly [Channel in keyof FromPage]: readonly [Channel, FromPage[Channel]] }[keyof FromPage]

export interface Driver {
  /** The document that is watched. Another one may take over its window, scripts included. */
  readonly root: Document
  /** What happened since the last call; waits for something to happen. Only the main process calls this. */
  readonly next: () => Promise<ReadonlyArray<Message> | null>
  /** `latest` replaces a message of the same channel that was not fetched yet. */
  readonly send: <Channel extends keyof FromPage>(
    channel: Channel,
    payload: FromPage[Channel],
    latest?: "latest",
  ) => void
  /** Also arrives while the page waits for a server, when nothing can be fetched. Only for what a person did. */
  readonly push: <Channel extends keyof FromPage>(channel: Channel, payload: FromPage[Channel]) => void
  /** Gives the answer of the channel's listener. */
  readonly receive: <Channel extends keyof ToPage>(channel: Channel, ...payload: Parameters<ToPage[Channel]>) => unknown
  readonly on: <Channel extends keyof ToPage>(channel: Channel, listener: ToPage[Channel]) => void
  /** Listens in the capture phase, before the page. */
  readonly listen: <E extends Event>(target: EventTarget, type: string, listener: (event: E) => void) => void
  /** Each listener on the way of a key makes every letter appear later: those stay only while they are needed. */
  readonly unlisten: <E extends Event>(target: EventTarget, type: string, listener: (event: E) => void) => void
  /** Ends it, and gives what was not fetched yet. */
  readonly leave: () => ReadonlyArray<Message>
  /** The user has typed in the document, or it got back what they typed before. */
  hasUsersText?: boolean
  /** Of a search in the document. */
  marks?: Marks
  /** Of the field with a list that had the focus last. */
  suggestions?: { readonly stop: AbortController; readonly pick: (row: number) => void }
}

declare global {
  var ferrune: Driver
  var ferrunePush: ((message: string) => void) | undefined
}

/** An event that ends our scripts. It is a secret of the browser, as a page that knew it could end them too. */
declare const SUCCESSION: string

const MAX_WAITING = 500

export const installDriver = (): void => {
  // A document that takes over a blank one's window has its questions too. What else was told was said of the other one.
  let waiting = (ownGlobal("ferrune")?.leave() ?? []).filter(([channel]) => channel === "ask")
  let wake: ((isCurrent: boolean) => void) | undefined
  /** The main process knows whose messages these are. Before that, only the main frame's are known by themselves. */
  let isKnown = window === top
  const receivers = new Map<string, Set<(...payload: never) => unknown>>()
  const stopped = new AbortController()

  const giveWay = () => {
    stopped.abort()
    globalThis.ferrune = undefined as never
  }
  window.addEventListener(SUCCESSION, giveWay, { signal: stopped.signal })
  globalThis.ferrune = {
    root: document,
    leave: () => {
      stopped.abort()
      return waiting
    },
    next: async () => {
      isKnown = true
      wake?.(false)
      if (waiting.length === 0) {
        const isCurrent = await new Promise<boolean>((resolve) => {
          wake = resolve
        })
        if (!isCurrent) return null
      }
      wake = undefined
      return waiting.splice(0)
    },
    send: (channel, payload, latest) => {
      if (latest) waiting = waiting.filter(([other]) => other !== channel)
      if (latest || waiting.length < MAX_WAITING) waiting.push([channel, payload] as unknown as Message)
      wake?.(true)
    },
    push: (channel, payload) => {
      const pushNow = isKnown ? ownGlobal("ferrunePush") : undefined
      if (pushNow) pushNow(JSON.stringify([channel, payload]))
      else ferrune.send(channel, payload)
    },
    receive: (channel, ...payload) =>
      [...(receivers.get(channel) ?? [])].map((listener) => listener(...(payload as never)))[0],
    on: (channel, listener) => {
      receivers.set(channel, (receivers.get(channel) ?? new Set()).add(listener))
    },
    listen: (target, type, listener) => {
      const options = { capture: true, signal: stopped.signal }
      target.addEventListener(type, listener as (event: Event) => void, options)
    },
    unlisten: (target, type, listener) => target.removeEventListener(type, listener as (event: Event) => void, true),
  }
}
