import type { PagePort } from "../../shared/page-port.ts"

/** A window that lies as a card over its opener knows where, and can be moved and sized, as if the system had made it. */
export const placePopup = ({ ask, hear, replace, apply }: PagePort): void => {
  if (window !== top || !opener) return
  const { parse } = JSON
  let place: { readonly x: number; readonly y: number; readonly width: number; readonly height: number } | undefined
  const take = (news: string) => {
    if (news.startsWith("{")) place = parse(news)
  }
  hear("card", take)
  ask("card", {}, take)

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

  // It may be asked for right after the window opened, when the place isn't known yet.
  const change = (
    name: string,
    sides: readonly ["x" | "width", "y" | "height"],
    start: () => readonly [number, number],
  ) =>
    replace(globalThis, name, (_native, _self, args) => {
      const [across, down] = start()
      ask("card", { [sides[0]]: Number(args[0]) + across, [sides[1]]: Number(args[1]) + down }, take)
      return undefined
    })
  change("moveTo", ["x", "y"], () => [0, 0])
  change("moveBy", ["x", "y"], () => [screenX, screenY])
  change("resizeTo", ["width", "height"], () => [0, 0])
  change("resizeBy", ["width", "height"], () => [outerWidth, outerHeight])
}
