import { Component, cloneElement, type VNode } from "preact"
import { sameFields } from "./same.ts"

/** What runs on an element: how it follows new arguments (without `follow` it starts anew) and how it ends. */
export type Mounted<Args> = {
  readonly follow?: (args: Args) => void
  readonly end: () => void
}

type Tell<Fact> = (fact: Fact) => void

/** Behaviour that lives on one element for as long as the view draws it there. */
export type Mount = {
  readonly name: string
  readonly args: object
  readonly start: (element: HTMLElement, current: () => Mount) => Mounted<object>
  readonly tell: Tell<unknown>
}

/** Names a mount. What it returns takes the arguments and whom to tell what happens on the element. */
export const mount =
  <Args extends object, Fact = never>(
    name: string,
    start: (element: HTMLElement, args: Args, tell: Tell<Fact>) => Mounted<Args>,
  ) =>
  (args: Args, tell: Tell<Fact> = () => {}): Mount => ({
    name,
    args,
    // Arguments and facts come from mounts of this very name.
    start: (element, current) => start(element, args, (fact) => current().tell(fact)) as Mounted<object>,
    tell: tell as Tell<unknown>,
  })

type Running = { mount: Mount; mounted: Mounted<object> }

const run = (element: HTMLElement, mount: Mount): Running => {
  const running: Running = { mount, mounted: { end: () => {} } }
  running.mounted = mount.start(element, () => running.mount)
  return running
}

/** Whether a running mount could go over to the next arguments. */
const followed = (running: Running, next: Mount): boolean => {
  const changed = !sameFields(running.mount.args, next.args)
  const { follow } = running.mounted
  if (changed && follow === undefined) return false
  running.mount = next
  if (changed) follow?.(next.args)
  return true
}

type WithMountsProps = {
  readonly mounts: ReadonlyArray<Mount>
  readonly children: VNode
}

/** Draws its one child element and runs the mounts on it. */
export class WithMounts extends Component<WithMountsProps> {
  #element: HTMLElement | undefined
  #mountedOn: HTMLElement | undefined
  #running: ReadonlyArray<Running> = []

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

  override render({ children }: WithMountsProps): VNode {
    return cloneElement(children, { ref: this.#attach })
  }

  #follow(): void {
    const element = this.#element
    if (element !== this.#mountedOn) this.#endAll()
    this.#mountedOn = element
    if (element === undefined) return
    const before = new Set(this.#running)
    const kept = this.props.mounts.map((mount) => {
      const running = [...before].find((running) => running.mount.name === mount.name)
      if (running === undefined || !followed(running, mount)) return undefined
      before.delete(running)
      return running
    })
    for (const { mounted } of before) mounted.end()
    this.#running = this.props.mounts.map((mount, at) => kept[at] ?? run(element, mount))
  }

  #endAll(): void {
    for (const { mounted } of this.#running) mounted.end()
    this.#running = []
  }
}
