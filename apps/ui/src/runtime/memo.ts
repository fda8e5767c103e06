import { Component, type ComponentChildren, type ComponentType } from "preact"
import { sameFields } from "./same.ts"

/** Keeps the rest of the window drawn when one piece of it can't be; the next change draws the piece anew. */
export abstract class Guarded<Props> extends Component<Props> {
  #broken = false

  override componentDidCatch(error: unknown): void {
    reportError(error)
    this.#broken = true
    this.forceUpdate()
  }

  abstract draw(): ComponentChildren

  override render(): ComponentChildren {
    if (!this.#broken) return this.draw()
    this.#broken = false
    return null
  }
}

/** A view that is drawn again only when one of its properties changed. */
export const memo = <Props extends object>(
  name: string,
  view: (props: Props) => ComponentChildren,
): ComponentType<Props> =>
  class Memoised extends Guarded<Props> {
    static override displayName = name

    override shouldComponentUpdate(next: Props): boolean {
      return !sameFields(this.props, next)
    }

    override draw(): ComponentChildren {
      return view(this.props)
    }
  }
