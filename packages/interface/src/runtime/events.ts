import { type Emit, subscription } from "./subscription.ts"

export type EventOptions = {
  /** Listens before the focused element's own handlers. */
  readonly capture?: boolean
  /** Prevents the default action of the events that become a message. */
  readonly preventDefault?: boolean
}

type Listening = EventOptions & { readonly event: string }

const listen = (target: () => EventTarget) => (args: Listening, emit: Emit<Event>) => {
  const heard = (event: Event) => {
    if (emit(event) && args.preventDefault === true) event.preventDefault()
  }
  const options = { capture: args.capture === true, passive: false }
  target().addEventListener(args.event, heard, options)
  return () => target().removeEventListener(args.event, heard, options)
}

const DocumentEvents = subscription(
  "events/Document",
  listen(() => document),
)
const WindowEvents = subscription(
  "events/Window",
  listen(() => window),
)

/** Subscribes to an event of the document; the handler maps it to a message or to nothing. */
export const onDocument = <Name extends keyof DocumentEventMap, Message>(
  event: Name,
  handler: (event: DocumentEventMap[Name]) => Message | undefined,
  options: EventOptions = {},
) => DocumentEvents({ ...options, event }, (heard) => handler(heard as DocumentEventMap[Name]))

export const onWindow = <Name extends keyof WindowEventMap, Message>(
  event: Name,
  handler: (event: WindowEventMap[Name]) => Message | undefined,
  options: EventOptions = {},
) => WindowEvents({ ...options, event }, (heard) => handler(heard as WindowEventMap[Name]))
