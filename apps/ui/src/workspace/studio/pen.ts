/*
 * Keeps a canvas showing a picture, the finished shapes from the arguments and the stroke now
 * being drawn. Pointer events change that stroke locally and are told outward as facts. A finished
 * shape isn't stored here: it leaves with `FinishedShape` and is drawn again once `follow` brings
 * arguments that contain it.
 */
import { mount } from "@ferrune/interface/runtime"
import { drawShape, type Point, type Shape, type ShapeKind } from "./shapes.ts"

type Args = {
  readonly picture: string
  readonly shapes: ReadonlyArray<Shape>
  readonly kind: ShapeKind
  readonly label: string
}

export type PenFact =
  | { readonly _tag: "Loaded" }
  | { readonly _tag: "FailedToLoad" }
  | { readonly _tag: "WantsLabel" }
  | { readonly _tag: "BeganShape" }
  | { readonly _tag: "DroppedShape" }
  | { readonly _tag: "FinishedShape"; readonly shape: Shape }

/** One canvas with the picture and what is drawn on it. The pen's own line never waits for the rest of the document. */
class Paper {
  readonly #canvas: HTMLCanvasElement
  readonly #picture = new Image()
  #args: Args
  #drawn: Shape | undefined
  #frame = 0

  constructor(canvas: HTMLCanvasElement, args: Args, tell: (fact: PenFact) => void) {
    this.#canvas = canvas
    this.#args = args
    // The canvas takes the picture's natural size, so canvas pixels are picture pixels. Setting a
    // canvas's size clears it, so drawing has to come after.
    this.#picture.onload = () => {
      canvas.width = this.#picture.naturalWidth
      canvas.height = this.#picture.naturalHeight
      this.#draw()
      tell({ _tag: "Loaded" })
    }
    this.#picture.onerror = () => tell({ _tag: "FailedToLoad" })
    // Set after both handlers, so that neither outcome can go by unheard.
    this.#picture.src = args.picture
    canvas.onpointerdown = (event) => this.#isPen(event) && event.button === 0 && tell(this.#begin(event))
    canvas.onpointermove = (event) => {
      if (this.#isPen(event)) this.#lead(event)
    }
    canvas.onpointerup = (event) => {
      if (!this.#isPen(event) || this.#drawn === undefined) return
      tell({ _tag: "FinishedShape", shape: { ...this.#drawn, end: this.#at(event) } })
      this.#drawn = undefined
    }
    canvas.onpointercancel = () => {
      this.#drawn = undefined
      this.#redraw()
      tell({ _tag: "DroppedShape" })
    }
  }

  follow(args: Args): void {
    this.#args = args
    // At once: an export of the canvas must have the last shape.
    this.#draw()
  }

  /**
   * The handlers go before the source does, and the waiting frame is cancelled, so nothing is told
   * or drawn after the end. A width of 0 gives up the canvas's pixels.
   */
  end(): void {
    cancelAnimationFrame(this.#frame)
    this.#picture.onload = null
    this.#picture.onerror = null
    this.#picture.removeAttribute("src")
    this.#canvas.width = 0
  }

  /**
   * `complete` is also true for a picture that failed to load, hence the check of its width.
   * Further fingers on a touch screen aren't primary and are passed over.
   */
  #isPen({ isPrimary }: PointerEvent): boolean {
    return isPrimary && this.#picture.complete && this.#picture.naturalWidth > 0
  }

  /**
   * Turns window coordinates into picture pixels, whatever size the canvas is shown at. With a
   * canvas 1440 pixels wide shown 720 wide at left 100, a `clientX` of 460 gives (460 - 100) *
   * 1440 / 720 = 720.
   */
  #at({ clientX, clientY }: PointerEvent): Point {
    const { left, top, width, height } = this.#canvas.getBoundingClientRect()
    return {
      x: ((clientX - left) * this.#canvas.width) / width,
      y: ((clientY - top) * this.#canvas.height) / height,
    }
  }

  #begin(event: PointerEvent): PenFact {
    const { kind, label } = this.#args
    if (kind === "Texte" && label.trim() === "") {
      // The press would take the focus from the field that it is to go to.
      event.preventDefault()
      return { _tag: "WantsLabel" }
    }
    // Keeps the moves and the release coming to this canvas even when the pen leaves it.
    this.#canvas.setPointerCapture(event.pointerId)
    const start = this.#at(event)
    this.#drawn = { kind, start, end: start, label: label.trim() }
    this.#redraw()
    return { _tag: "BeganShape" }
  }

  #lead(event: PointerEvent): void {
    if (this.#drawn === undefined) return
    this.#drawn = { ...this.#drawn, end: this.#at(event) }
    this.#redraw()
  }

  /**
   * Replaces the waiting frame, so several moves between two frames cost one drawing.
   */
  #redraw(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = requestAnimationFrame(() => this.#draw())
  }

  #draw(): void {
    const context = this.#canvas.getContext("2d")
    if (context === null || this.#picture.naturalWidth === 0) return
    context.drawImage(this.#picture, 0, 0)
    for (const shape of this.#args.shapes) drawShape(context, shape)
    if (this.#drawn !== undefined) drawShape(context, this.#drawn)
  }
}

export const Pen = mount("studio/Pen", (element, args: Args, tell: (fact: PenFact) => void) => {
  const paper = new Paper(element as HTMLCanvasElement, args, tell)
  return { follow: (next) => paper.follow(next), end: () => paper.end() }
})
