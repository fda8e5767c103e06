/*
 * Builds the `vesk` and `browserAction` objects of an interface document on top of a port, and
 * defines them as globals. Most members just send to a channel or listen on one. States and pilots
 * that come too early are kept for a first listener. Toolbar buttons share one observer per
 * partition: a change marks it, a microtask asks for the states once, and the answer goes to all
 * its listeners.
 */
import type { Port } from "@ferrune/platform/shared/port.ts"
import { Channel } from "@ferrune/protocol/channels"

type Listener<Value = unknown> = (value: Value) => void
type Remove = () => void

export interface ActionState {
  readonly icon: string
  readonly title: string
  readonly badge: string
  readonly color: string
}

/**
 * Fields are optional because a tab names just what differs from the action.
 */
interface ActionOfTab {
  readonly title?: string
  readonly text?: string
  readonly color?: string
  readonly iconModified?: number
}

/** What the extensions runtime answers about the toolbar buttons of one partition. */
interface ActionStates {
  readonly activeTabId?: number
  readonly actions: ReadonlyArray<ActionOfTab & { readonly id: string; readonly tabs: Record<string, ActionOfTab> }>
}

/**
 * `revision` counts the changes and tells an outdated answer from a current one; `isQueued` is
 * true while a question waits in the microtask queue.
 */
interface Observer {
  readonly listeners: Set<Listener<ActionStates>>
  revision: number
  isQueued: boolean
}

/** The globals of every interface document. */
interface InterfaceGlobals {
  readonly vesk: {
    readonly onPilot: (callback: Listener) => Remove
    readonly observeAction: (profile: string, ephemeral: boolean, id: string, update: Listener<ActionState>) => Remove
    readonly agency: (request: unknown) => void
    readonly onAgency: (listener: Listener) => Remove
    readonly workspace: (request: unknown) => void
    readonly onWorkspace: (listener: Listener) => Remove
    readonly sync: (request: unknown) => void
    readonly ready: () => void
    readonly send: (command: unknown) => void
    readonly onState: (listener: Listener) => Remove
    readonly onHistory: (listener: Listener) => Remove
  }
  readonly browserAction: { readonly activate: (partition: string, details: unknown) => Promise<unknown> }
}

export const makeInterfaceGlobals = (port: Port): InterfaceGlobals => {
  let pilot: Listener | undefined
  // The id sits in an object so that a waiting id which is itself undefined or empty still counts
  // as waiting.
  let waitingPilot: { readonly id: unknown } | undefined
  const observers = new Map<string, Observer>()
  // What arrives while the document loads waits for its first listener, so that its first picture needs no answer.
  const earlyStates: Array<unknown> = []
  const stopKeeping = port.on(Channel.state, (update) => void earlyStates.push(update))

  const remote = (method: string, partition: string, details?: unknown): Promise<unknown> =>
    port.invoke("crx-msg-remote", { partition, method: `browserAction.${method}`, details })
  const warn = (cause: unknown): void => console.warn(cause)

  // The flag is cleared before the request, so a change during the wait can queue a new question.
  // Such a change also raises the revision, and the answer to the older question is then dropped.
  const tellStates = async (partition: string, observer: Observer): Promise<void> => {
    observer.isQueued = false
    // The last button may have gone between the queueing and this microtask.
    if (observer.listeners.size === 0) return
    const { revision } = observer
    const states = (await remote("getState", partition)) as ActionStates
    if (observer.revision === revision) for (const listener of observer.listeners) listener(states)
  }
  // The revision rises even when a question is queued already. Three calls in one turn make it 3
  // but queue one question, which reads 3 when it starts.
  const refresh = (partition: string, observer: Observer): void => {
    observer.revision++
    if (observer.isQueued) return
    observer.isQueued = true
    queueMicrotask(() => void tellStates(partition, observer).catch(warn))
  }
  // The first button of a partition registers it with the extensions runtime; later ones find it
  // in the map.
  const observerOf = (partition: string): Observer => {
    const known = observers.get(partition)
    if (known) return known
    const observer = { listeners: new Set<Listener<ActionStates>>(), revision: 0, isQueued: false }
    observers.set(partition, observer)
    remote("addObserver", partition).catch(warn)
    return observer
  }
  // Ephemeral is tested first, so the profile "default" gives "vesk-default" when ephemeral and
  // "persist:vesk" when not.
  const partitionOf = (profile: string, ephemeral: boolean): string => {
    if (ephemeral) return `vesk-${profile}`
    return profile === "default" ? "persist:vesk" : `persist:vesk-${profile}`
  }
  const actionState = (partition: string, id: string, { activeTabId = -1, actions }: ActionStates): ActionState => {
    const action = actions.find((candidate) => candidate.id === id)
    // Later spreads win: defaults, then the action, then the active tab. With text "" on the
    // action and "3" on tab 7, the badge is "3" while tab 7 is active. An unknown id keeps the
    // defaults, as spreading undefined adds nothing.
    const shown = { title: "", text: "", color: "", iconModified: 0, ...action, ...action?.tabs[activeTabId] }
    // The icon's time is part of the address, so a changed icon gets a new address and isn't taken
    // from the cache of the old one.
    const query = new URLSearchParams({ partition, tabId: String(activeTabId), t: String(shown.iconModified) })
    const icon = `crx://extension-icon/${id}/32/2?${query}`
    return { icon, title: shown.title, badge: shown.text, color: shown.color }
  }

  port.on(Channel.pilot, (id) => {
    if (pilot) pilot(id)
    else waitingPilot = { id }
  })
  // The message names no partition here, so every observed one is refreshed.
  port.on("browserAction.update", () => {
    for (const [partition, observer] of observers) refresh(partition, observer)
  })

  return {
    browserAction: { activate: (partition, details) => remote("activate", partition, details) },
    vesk: {
      onPilot: (callback) => {
        pilot = callback
        const waiting = waitingPilot
        waitingPilot = undefined
        if (waiting) callback(waiting.id)
        // A remover that comes late must not take away a handler set after its own.
        return () => {
          if (pilot === callback) pilot = undefined
        }
      },
      observeAction: (profile, ephemeral, id, update) => {
        const partition = partitionOf(profile, ephemeral)
        const observer = observerOf(partition)
        const listener = (states: ActionStates) => update(actionState(partition, id, states))
        observer.listeners.add(listener)
        // Refreshing also for a known observer gives a new button its first state without waiting
        // for a change.
        refresh(partition, observer)
        return () => {
          // Calling the remover twice stops here, because the listener is already gone. Otherwise
          // the second call could delete a newer observer of the same partition.
          if (!observer.listeners.delete(listener) || observer.listeners.size > 0) return
          observers.delete(partition)
          remote("removeObserver", partition).catch(warn)
        }
      },
      agency: (request) => port.send(Channel.agency, request),
      onAgency: (listener) => port.on(Channel.agencyReply, listener),
      workspace: (request) => port.send(Channel.workspace, request),
      onWorkspace: (listener) => port.on(Channel.workspaceReply, listener),
      sync: (request) => port.send(Channel.sync, request),
      ready: () => port.send(Channel.ready),
      send: (command) => port.send(Channel.command, command),
      onState: (listener) => {
        // Keeping has to stop before the live listener is added, or updates would go on piling up
        // in a list that nobody reads.
        stopKeeping()
        // `splice(0)` empties the list while handing it over, so a second listener doesn't get the
        // old updates again.
        for (const update of earlyStates.splice(0)) listener(update)
        return port.on(Channel.state, listener)
      },
      onHistory: (listener) => port.on(Channel.history, listener),
    },
  }
}

/** `services` is the setting that tells where the maker's services are. */
export const givingGlobals =
  (services: string) =>
  (port: Port): void => {
    // Set before the globals are defined, and left writable, unlike those.
    globalThis.ferruneServices = services
    for (const [name, value] of Object.entries(makeInterfaceGlobals(port)))
      Object.defineProperty(globalThis, name, { value: Object.freeze(value), enumerable: true })
  }
