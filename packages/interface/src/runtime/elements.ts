import type { Rect } from "@ferrune/protocol"
import { command } from "./command.ts"
import { drawn } from "./drawing.ts"

/** Properties that name an element, so that the commands below can find it. */
export const named = (name: string): { readonly "data-name": string } => ({ "data-name": name })

const find = (name: string): HTMLElement | null => document.querySelector(`[data-name=${CSS.escape(name)}]`)

/** Elements are looked up once what `update` just changed is drawn. */
const whenDrawn = async <Result>(name: string, act: (element: HTMLElement | null) => Result): Promise<Result> => {
  await drawn()
  return act(find(name))
}

const focusCommand = command("elements/Focus", {
  run: ({ name }: { readonly name: string }) => whenDrawn(name, (element) => element?.focus({ preventScroll: true })),
})
export const focusElement = (name: string) => focusCommand({ name })

const selectTextCommand = command("elements/SelectText", {
  run: ({ name }: { readonly name: string }) =>
    whenDrawn(name, (element) => {
      if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) element.select()
    }),
})
export const selectElementText = (name: string) => selectTextCommand({ name })

/** A frame that isn't placed yet has this size, in which lists would be scrolled further than the window needs. */
const isPlaced = (): boolean => innerWidth !== 300 || innerHeight !== 150
const placed = async (): Promise<void> => {
  while (!isPlaced()) await new Promise((resolve) => addEventListener("resize", resolve, { once: true }))
}

type Reveal = { readonly name: string; readonly block: ScrollLogicalPosition }
const revealCommand = command("elements/Reveal", {
  run: async ({ name, block }: Reveal) => {
    await placed()
    await whenDrawn(name, (element) => element?.scrollIntoView({ block, inline: "nearest" }))
  },
})
export const revealElement = (name: string, block: ScrollLogicalPosition = "nearest") => revealCommand({ name, block })

export const rectOf = (element: Element): Rect => {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x, y, width, height }
}

const measureCommand = command("elements/Measure", {
  run: ({ name }: { readonly name: string }) =>
    whenDrawn(name, (element): Rect | null => (element === null ? null : rectOf(element))),
})
/** The element's rectangle in the document, or null when it isn't there. */
export const measureElement = <Message>(name: string, message: (rect: Rect | null) => Message | undefined) =>
  measureCommand({ name }, message)
