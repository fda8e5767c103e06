import { px, round } from "../color.ts"
import { boxShadow, type ShadeLayer } from "../shadows.ts"
import { type Hinge, type Turn, type View, viewOf } from "../view.ts"
import type { Deck } from "./card-frame.ts"

interface CastDeck extends Deck {
  /** The card's middle on the canvas. */
  readonly origin: { readonly x: number; readonly y: number }
  readonly hinge: Hinge
  readonly turn: Turn
  readonly eye: number
  /** The same turn as a CSS transform. */
  readonly transform: string
}

/** What the folded deck of a laptop throws on the ground. */
export const deckShadow = (deck: CastDeck, shadow: (view: View) => ReadonlyArray<ShadeLayer>) => {
  const { width, length, thick, corner, origin, hinge, turn, eye, transform } = deck
  const cast = shadow(viewOf(turn, eye, hinge))
  if (cast.length === 0) return { markup: "", rules: "" }
  const moves = [
    transform,
    `translateY(${px(hinge.y)})`,
    `rotateX(${round(hinge.fold, 2)}deg)`,
    `translateY(${px(-hinge.y)})`,
    `translateZ(${px(-thick)})`,
  ]
  return {
    markup: '<div class="deck"></div>',
    rules: `
.deck{position:absolute;left:${px(origin.x - width / 2)};top:${px(origin.y + hinge.y)};width:${px(width)};height:${px(length)};
border-radius:${px(corner)};transform-origin:${px(width / 2)} ${px(-hinge.y)};transform:${moves.join(" ")};box-shadow:${boxShadow(cast)}}`,
  }
}
