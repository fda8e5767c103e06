/*
 * Receives the JSON events of the page's scripts, passes on those addressed to this extension, and
 * sends replies under an event name that ends in its id. Ports are kept under the number that the
 * page chose until one side closes them. Any other kind counts as a single message, answered under
 * its own number.
 */
import type { Call } from "../calls.ts"
import type { makePorts, Port } from "../ports.ts"

type FromPage = readonly [to: string, id: number, kind: string, value: unknown]

/** Leads what the page's own scripts send to the extension on, and the answers back. */
export const hearPage = (event: string, own: string, call: Call, ports: ReturnType<typeof makePorts>): void => {
  const open = new Map<number, Port>()
  const tell = (...details: ReadonlyArray<unknown>) =>
    document.dispatchEvent(new CustomEvent(`${event} ${own}`, { detail: JSON.stringify(details) }))

  const connect = (id: number, name: string) => {
    const port = ports.connect("runtime.connectFromPage", name, [])
    open.set(id, port)
    port.onMessage.addListener((message) => tell(id, "post", message))
    // Only a port that is still listed is reported as closed.
    port.onDisconnect.addListener(() => open.delete(id) && tell(id, "close"))
  }

  document.addEventListener(event, ({ detail }: CustomEventInit<string>) => {
    // An event without detail gives an empty array, whose missing id matches nothing.
    const [to, id, kind, value] = JSON.parse(detail ?? "[]") as FromPage
    if (to !== own) return
    if (kind === "connect") connect(id, String(value))
    else if (kind === "post") open.get(id)?.postMessage(value)
    else if (kind === "close") {
      open.get(id)?.disconnect()
      open.delete(id)
    } else
      call("runtime.sendFromPage", [value]).then(
        (answer) => tell(id, "answer", answer),
        (cause: Error) => tell(id, "error", cause.message),
      )
  })
}
