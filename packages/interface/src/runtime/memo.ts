import { Component, type ComponentChildren, type ComponentType } from "preact"
import { sameFields } from "./same.ts"

/** Keeps a window usable when one piece of it can't be drawn: the piece stays as it was until its next change. */
export abstract class Guarded<Props> extends Component<Props> {
  #drawn: ComponentChildren = null
  #brokenInside = false

  override componentDidCatch(error: unknown): void {
    reportError(error)
    this.#brokenInside = true
    this.forceUpdate()
  }

  abstract draw(): ComponentChildren

  override render(): ComponentChildren {
    if (this.#brokenInside) {
      this.#brokenInside = false
      return null
    }
    try {
      this.#drawn = this.draw()
    } catch (error) {
      reportError(error)
    }
    return this.#drawn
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
