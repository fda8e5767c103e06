export const SETTLE_EASING = "cubic-bezier(0.22, 1, 0.36, 1)"

/** A backdrop over the one of the shown profile; it fades for `millis`. */
type Over = { readonly index: number; readonly opacity: number; readonly millis: number }

/** The profiles' backdrops behind the window, cross-faded by hand: nothing is drawn anew during a swipe. */
export class BackdropLayers {
  readonly #layers: () => ReadonlyArray<HTMLElement>
  #fadeEnd: ReturnType<typeof setTimeout> | undefined

  constructor(layers: () => ReadonlyArray<HTMLElement>) {
    this.#layers = layers
  }

  show(index: number, over?: Over): void {
    this.end()
    for (const [at, { style }] of this.#layers().entries()) {
      const isOver = at === over?.index
      const millis = isOver ? over.millis : 0
      style.transition = millis > 0 ? `opacity ${millis}ms ${SETTLE_EASING}` : "none"
      style.opacity = isOver ? String(over.opacity) : at === index ? "1" : "0"
      style.zIndex = isOver ? "1" : "0"
    }
  }

  /** Fades the backdrop of another profile in over the one shown, then leaves it alone. */
  crossFade(from: number, to: number, millis: number): void {
    // A layer that wasn't shown yet needs a first frame to fade from.
    const layer = this.#layers()[to]
    const opacity = layer === undefined ? 0 : Number(getComputedStyle(layer).opacity)
    this.show(from, { index: to, opacity, millis: 0 })
    layer?.getBoundingClientRect()
    this.show(from, { index: to, opacity: 1, millis })
    this.#fadeEnd = setTimeout(() => this.show(to), millis)
  }

  end(): void {
    clearTimeout(this.#fadeEnd)
  }
}
