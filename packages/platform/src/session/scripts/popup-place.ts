/*
 * Makes the position, size and movement that a popup's own scripts see come from its card. Answers
 * in JSON fill `place`, the replaced getters read it, and the replaced movers send a request whose
 * answer goes through `take` again. Until the first such answer everything falls through to the
 * native versions.
 */
import type { PagePort } from "./page-port.ts"

/** A window that lies as a card over its opener knows where, and can be moved and sized, as if the system had made it. */
export const placePopup = ({ ask, hear, replace, apply }: PagePort): void => {
  if (window !== top || !opener) return
  const { parse } = JSON
  let place: { readonly x: number; readonly y: number; readonly width: number; readonly height: number } | undefined
  const take = (news: string) => {
    if (news.startsWith("{")) place = parse(news)
  }
  hear("card", take)
  ask("card", take)

  const READ = {
    screenX: "x",
    screenLeft: "x",
    screenY: "y",
    screenTop: "y",
    outerWidth: "width",
    outerHeight: "height",
  } as const
  for (const [name, side] of Object.entries(READ))
    replace(globalThis, name, (native, self) => place?.[side] ?? apply(native, self, []), "get")

  const change = (name: string, sides: readonly ["x" | "width", "y" | "height"], isRelative: boolean) =>
    replace(globalThis, name, (native, self, args) => {
      if (!place) return apply(native, self, args)
      const [across, down] = sides
      // Requests carry absolute numbers: with `x` at 100, `moveBy(20, 0)` asks for 120, while
      // `moveTo(20, 0)` adds nothing and asks for 20.
      const start = isRelative ? [place[across], place[down]] : [0, 0]
      ask(`card ${across} ${Number(args[0]) + start[0]!} ${down} ${Number(args[1]) + start[1]!}`, take)
      return undefined
    })
  change("moveTo", ["x", "y"], false)
  change("moveBy", ["x", "y"], true)
  change("resizeTo", ["width", "height"], false)
  change("resizeBy", ["width", "height"], true)
}
