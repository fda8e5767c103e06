/*
 * Produces, as text, a function that gives an interface document its globals. The text of
 * `makeInterfaceGlobals` is placed inside it, and the services setting and the channel names are
 * written in as JSON, because the module's own bindings don't exist where the text runs. Inside
 * the document the function turns a port into `vesk` and `browserAction`: messages pass through,
 * early states and pilots are kept, and button states are asked for once per partition and burst
 * of changes.
 */
import type { Port } from "@ferrune/platform"
import { Channel, servicesSetting } from "@ferrune/protocol"

type Listener<Value = unknown> = (value: Value) => void
type Remove = () => void

export interface ActionState {
  readonly icon: string
  readonly title: string
  readonly badge: string
  readonly color: string
}

/**
 * What a tab leaves out falls back to the action's own value, and then to a default.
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
 * Shared by the buttons of one partition. `revision` goes up with each change, and `isQueued`
 * keeps a burst of changes from queueing more than one question.
 */
interface Observer {
  readonly listeners: Set<Listener<ActionStates>>
  revision: number
  isQueued: boolean
}

/** The globals of every interface document. */
export interface InterfaceGlobals {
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

/** Sent to the documents as its text, so it uses nothing from outside its body. */
export const makeInterfaceGlobals = (port: Port, channel: typeof Channel): InterfaceGlobals => {
  let pilot: Listener | undefined
  // Wrapping the id tells "nothing waits" from an id that is falsy.
  let waitingPilot: { readonly id: unknown } | undefined
  const observers = new Map<string, Observer>()
  // What arrives while the document loads waits for its first listener, so that its first picture needs no answer.
  const earlyStates: Array<unknown> = []
  // The names come from the `channel` parameter. Using the imported `Channel` here would compile,
  // but fail once the function runs from its text.
  const stopKeeping = port.on(channel.state, (update) => void earlyStates.push(update))

  const remote = (method: string, partition: string, details?: unknown): Promise<unknown> =>
    port.invoke("crx-msg-remote", { partition, method: `browserAction.${method}`, details })
  const warn = (cause: unknown): void => console.warn(cause)

  // Clearing the flag comes first, so that a change during the request queues another question.
  // Without that, the dropped answer below would have no successor.
  const tellStates = async (partition: string, observer: Observer): Promise<void> => {
    observer.isQueued = false
    if (observer.listeners.size === 0) return
    const { revision } = observer
    const states = (await remote("getState", partition)) as ActionStates
    // If the revision went from 3 to 4 during the request, this answer is outdated and the
    // question queued by the change brings the new one.
    if (observer.revision === revision) for (const listener of observer.listeners) listener(states)
  }
  const refresh = (partition: string, observer: Observer): void => {
    observer.revision++
    if (observer.isQueued) return
    observer.isQueued = true
    // Waiting for the microtask lets all changes of the current turn share one request. A failed
    // request is logged and not repeated until the next change.
    queueMicrotask(() => void tellStates(partition, observer).catch(warn))
  }
  // The observer enters the map before the runtime has confirmed it, so a second button in the
  // same turn finds it and sends no second addObserver.
  const observerOf = (partition: string): Observer => {
    const known = observers.get(partition)
    if (known) return known
    const observer = { listeners: new Set<Listener<ActionStates>>(), revision: 0, isQueued: false }
    observers.set(partition, observer)
    remote("addObserver", partition).catch(warn)
    return observer
  }
  // The profile "work" gives "persist:vesk-work", or "vesk-work" when it is ephemeral. Only the
  // lasting default profile has no suffix.
  const partitionOf = (profile: string, ephemeral: boolean): string => {
    if (ephemeral) return `vesk-${profile}`
    return profile === "default" ? "persist:vesk" : `persist:vesk-${profile}`
  }
  // Without an active tab the id is -1, which also goes into the icon's address.
  const actionState = (partition: string, id: string, { activeTabId = -1, actions }: ActionStates): ActionState => {
    const action = actions.find((candidate) => candidate.id === id)
    // The order of the spreads is the order of precedence, lowest first. An action with
    // iconModified 1 and a tab with 5 gives t=5 for that tab and t=1 for the others.
    const shown = { title: "", text: "", color: "", iconModified: 0, ...action, ...action?.tabs[activeTabId] }
    const query = new URLSearchParams({ partition, tabId: String(activeTabId), t: String(shown.iconModified) })
    const icon = `crx://extension-icon/${id}/32/2?${query}`
    return { icon, title: shown.title, badge: shown.text, color: shown.color }
  }

  // While no handler is set, a newer id replaces the waiting one, so at most one is handed over
  // later.
  port.on(channel.pilot, (id) => {
    if (pilot) pilot(id)
    else waitingPilot = { id }
  })
  port.on("browserAction.update", () => {
    for (const [partition, observer] of observers) refresh(partition, observer)
  })

  return {
    browserAction: { activate: (partition, details) => remote("activate", partition, details) },
    vesk: {
      onPilot: (callback) => {
        pilot = callback
        const waiting = waitingPilot
        // Cleared before the callback runs, so a callback that registers a handler itself doesn't
        // receive the same id again.
        waitingPilot = undefined
        if (waiting) callback(waiting.id)
        return () => {
          // Comparing the functions leaves a handler alone that has replaced this one since.
          if (pilot === callback) pilot = undefined
        }
      },
      observeAction: (profile, ephemeral, id, update) => {
        const partition = partitionOf(profile, ephemeral)
        const observer = observerOf(partition)
        // Made anew for each call, so two buttons with the same `update` function stay separate
        // entries in the set.
        const listener = (states: ActionStates) => update(actionState(partition, id, states))
        observer.listeners.add(listener)
        refresh(partition, observer)
        return () => {
          // The observer goes with its last listener. A repeated call finds its listener gone and
          // returns before it can touch the map or tell the runtime again.
          if (!observer.listeners.delete(listener) || observer.listeners.size > 0) return
          observers.delete(partition)
          remote("removeObserver", partition).catch(warn)
        }
      },
      agency: (request) => port.send(channel.agency, request),
      onAgency: (listener) => port.on(channel.agencyReply, listener),
      workspace: (request) => port.send(channel.workspace, request),
      onWorkspace: (listener) => port.on(channel.workspaceReply, listener),
      sync: (request) => port.send(channel.sync, request),
      ready: () => port.send(channel.ready),
      send: (command) => port.send(channel.command, command),
      onState: (listener) => {
        // Harmful to move below the new `port.on`: an update would then have two listeners, one of
        // them filling a list that has been handed over.
        stopKeeping()
        // The kept updates arrive in their original order and before any live one, as the listener
        // joins the channel after this loop.
        for (const update of earlyStates.splice(0)) listener(update)
        return port.on(channel.state, listener)
      },
      onHistory: (listener) => port.on(channel.history, listener),
    },
  }
}

/** The text of the function that gives an interface document its globals. */
export const interfaceBridge = `(port) => {
  globalThis.ferruneServices = ${JSON.stringify(servicesSetting)}
  const globals = (${makeInterfaceGlobals})(port, ${JSON.stringify(Channel)})
  for (const [name, value] of Object.entries(globals))
    Object.defineProperty(globalThis, name, { value: Object.freeze(value), enumerable: true })
}`
