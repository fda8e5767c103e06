import { type EventSource, type ExtensionEvent, makeEvent } from "../shared/event.ts"
import { type Call, runFailed } from "./calls.ts"
import { isActive } from "./user-gesture.ts"

export interface Port {
  readonly name: string
  readonly sender?: unknown
  readonly postMessage: (message: unknown) => void
  readonly disconnect: () => void
  readonly onMessage: ExtensionEvent
  readonly onDisconnect: ExtensionEvent
}

interface OpenPort {
  readonly port: Port
  readonly messages: EventSource
  readonly ends: EventSource
}

const PREFIX = Math.random().toString(36).slice(2)

/** Connections that the main process leads from one document to another. */
export const makePorts = (call: Call) => {
  const open = new Map<string, OpenPort>()
  let count = 0

  const end = (id: string): void => {
    const opened = open.get(id)
    open.delete(id)
    opened?.ends.fire([opened.port])
  }

  const add = (id: string, name: string, sender?: unknown): Port => {
    const [messages, ends] = [makeEvent(), makeEvent()]
    const port: Port = {
      name,
      sender,
      postMessage: (message) => {
        if (!open.has(id)) throw new Error("Attempting to use a disconnected port object")
        // The context with the other end may be gone.
        call("ports.post", [id, message, isActive()]).catch(() => end(id))
      },
      disconnect: () => {
        if (open.delete(id)) call("ports.close", [id]).catch(() => {})
      },
      onMessage: messages.event,
      onDisconnect: ends.event,
    }
    open.set(id, { port, messages, ends })
    return port
  }

  return {
    add,
    /** The port can be used at once; what is posted waits for the other side. */
    connect: (how: string, name: string, target: ReadonlyArray<unknown>): Port => {
      const id = `${PREFIX}-${++count}`
      const port = add(id, name)
      call(how, [id, name, ...target]).catch((cause: unknown) => {
        if (open.has(id)) runFailed(cause, () => end(id))
      })
      return port
    },
    /** False when the port isn't here. */
    post: (id: string, message: unknown): boolean => {
      const opened = open.get(id)
      opened?.messages.fire([message, opened.port])
      return opened !== undefined
    },
    close: end,
    /** The context goes. */
    leave: () => {
      for (const { port } of open.values()) port.disconnect()
    },
  }
}
