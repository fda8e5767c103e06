import { Component, cloneElement, type VNode } from "preact"
import { sameFields } from "./same.ts"
import type { Emit } from "./subscription.ts"

/** What runs on an element: how it follows new arguments (without `follow` it starts anew) and how it ends. */
export type Mounted<Args> = {
  readonly follow?: (args: Args) => void
  readonly end: () => void
}

type Start = (element: HTMLElement, emit: Emit<unknown>) => Mounted<never>

/** Behaviour that lives on one element for as long as the view draws it there. */
export class Mount<out Message> {
  readonly name: string
  readonly args: object
  readonly #start: Start
  readonly #message: (value: unknown) => Message | undefined

  constructor(name: string, args: object, start: Start, message: (value: unknown) => Message | undefined) {
    this.name = name
    this.args = args
    this.#start = start
    this.#message = message
  }

  start(element: HTMLElement, emit: Emit<unknown>): Mounted<never> {
    return this.#start(element, emit)
  }

  messageOf(value: unknown): Message | undefined {
    return this.#message(value)
  }
}

/** Names a mount; `start` begins it on its element. */
export const mount =
  <Args extends object, Value = never>(
    name: string,
    start: (element: HTMLElement, args: Args, emit: Emit<Value>) => Mounted<Args>,
  ) =>
  <Message = never>(args: Args, message: (value: Value) => Message | undefined = () => undefined): Mount<Message> =>
    new Mount(
      name,
      args,
      (element, emit) => start(element, args, emit),
      // Only `start` above emits into this mapper.
      (value) => message(value as Value),
    )

type WithMountsProps<Message> = {
  readonly mounts: ReadonlyArray<Mount<Message>>
  readonly send?: (message: Message) => void
  readonly children: VNode
}

type Running<Message> = { mount: Mount<Message>; mounted: Mounted<never> }

/** Draws its one child element and runs the mounts on it. */
export class WithMounts<Message> extends Component<WithMountsProps<Message>> {
  #element: HTMLElement | undefined
  #mountedOn: HTMLElement | undefined
  #running: ReadonlyArray<Running<Message>> = []

  readonly #attach = (element: HTMLElement | null): void => {
    this.#element = element ?? undefined
  }

  override componentDidMount(): void {
    this.#follow()
  }

  override componentDidUpdate(): void {
    this.#follow()
  }

  override componentWillUnmount(): void {
    this.#endAll()
  }

  override render({ children }: WithMountsProps<Message>): VNode {
    return cloneElement(children, { ref: this.#attach })
  }

  #follow(): void {
    const element = this.#element
    if (element !== this.#mountedOn) this.#endAll()
    this.#mountedOn = element
    if (element === undefined) return
    const before = new Set(this.#running)
    const next = this.props.mounts.map((mount) => {
      const same = [...before].find((running) => running.mount.name === mount.name)
      if (same !== undefined && followed(same, mount)) before.delete(same)
      else return { mount, running: undefined }
      return { mount, running: same }
    })
    for (const { mounted } of before) mounted.end()
    this.#running = next.map(({ mount, running }) => running ?? this.#start(element, mount))
  }

  #start(element: HTMLElement, mount: Mount<Message>): Running<Message> {
    const running: Running<Message> = { mount, mounted: { end: () => {} } }
    running.mounted = mount.start(element, (value) => {
      const message = running.mount.messageOf(value)
      if (message === undefined) return false
      this.props.send?.(message)
      return true
    })
    return running
  }

  #endAll(): void {
    for (const { mounted } of this.#running) mounted.end()
    this.#running = []
  }
}

const followed = <Message>(running: Running<Message>, next: Mount<Message>): boolean => {
  const changed = !sameFields(running.mount.args, next.args)
  const { follow } = running.mounted
  if (changed && follow === undefined) return false
  running.mount = next
  if (changed) follow?.(next.args as never)
  return true
}
