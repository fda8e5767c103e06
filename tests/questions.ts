import { setTimeout as wait } from "node:timers/promises"
import type { DrivenBrowser } from "./driver.ts"
import { PATIENCE } from "./patience.ts"

interface DomNode {
  readonly nodeId: number
  readonly nodeName: string
  readonly nodeValue: string
  readonly attributes?: ReadonlyArray<string>
  readonly children?: ReadonlyArray<DomNode>
  readonly shadowRoots?: ReadonlyArray<DomNode>
}

/** Buttons do nothing for a moment after a question has come up. */
const DEAF_MS = 600

const partsOf = (node: DomNode): ReadonlyArray<DomNode> => [
  node,
  ...[...(node.children ?? []), ...(node.shadowRoots ?? [])].flatMap(partsOf),
]
const textOf = (node: DomNode): string =>
  partsOf(node)
    .map(({ nodeValue }) => nodeValue)
    .join("")

/** The questions that the browser itself asks, which only its user can see and answer. */
export const questionsOf = (browser: () => DrivenBrowser, window = 0) => {
  const send = (method: string, parameters: object) => browser().ask({ _tag: "Input", method, parameters, window })

  const boxes = async (): Promise<ReadonlyArray<DomNode>> => {
    const { root } = (await send("DOM.getDocument", { depth: -1, pierce: true })) as { readonly root: DomNode }
    return partsOf(root).filter(({ nodeName }) => nodeName === "DIALOG")
  }

  const shown = async (): Promise<DomNode | undefined> =>
    (await boxes()).find(({ attributes }) => attributes?.includes("open"))

  const whenShown = async (): Promise<DomNode> => {
    for (let waited = 0; waited < PATIENCE.timeout; waited += 100) {
      const box = await shown()
      if (box !== undefined) return box
      await wait(100)
    }
    throw new Error("The browser asked nothing")
  }

  /** Presses a button of the question on screen once, as soon as there is one, and gives the question's text. */
  const press = async (label: string): Promise<string> => {
    await whenShown()
    await wait(DEAF_MS)
    // The browser looks at this document, too, and its nodes then have other numbers.
    const box = await whenShown()
    const button = partsOf(box).find((part) => part.nodeName === "BUTTON" && textOf(part) === label)
    if (button === undefined) throw new Error(`The question has no ${label}: ${textOf(box)}`)
    const { quads } = (await send("DOM.getContentQuads", { nodeId: button.nodeId })) as {
      readonly quads: ReadonlyArray<ReadonlyArray<number>>
    }
    const [x = 0, y = 0] = quads[0] ?? []
    for (const type of ["mousePressed", "mouseReleased"])
      await send("Input.dispatchMouseEvent", { type, x: x + 2, y: y + 2, button: "left", clickCount: 1 })
    return textOf(box)
  }

  return {
    isAsked: async () => (await shown()) !== undefined,
    shownText: async () => {
      const box = await shown()
      return box && textOf(box)
    },
    press,

    /** Presses again when nothing happens, as a person does: a question that may be covered at the moment hears nothing. */
    answer: async (label: string): Promise<string> => {
      for (;;) {
        const text = await press(label)
        // A box that is closed stays there for a frame, until it has told its answer.
        for (const end = Date.now() + DEAF_MS; Date.now() < end; await wait(50))
          if ((await boxes()).every((box) => textOf(box) !== text)) return text
      }
    },
  }
}
