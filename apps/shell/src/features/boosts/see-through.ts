import type { Frame } from "@ferrune/engine"
import { Effect } from "effect"

/** Only a frame that lies directly in the page has that behind it. */
const LOOK = `new Promise((tell) => {
  const hasGround = (element) => {
    const { backgroundColor, backgroundImage, colorScheme } = getComputedStyle(element)
    return backgroundColor !== "rgba(0, 0, 0, 0)" || backgroundImage !== "none" || colorScheme.includes("dark")
  }
  const look = () => tell(parent === top && ![document.documentElement, document.body].some((part) => part && hasGround(part)))
  if (document.readyState === "complete") look()
  else addEventListener("load", look, { once: true })
})`

/** Settles once the frame's document has loaded, and with it what may give it a ground. */
export const isSeeThrough = (frame: Frame): Effect.Effect<boolean> =>
  frame.run(LOOK).pipe(
    Effect.map((answer) => answer === true),
    // The document has gone.
    Effect.orElseSucceed(() => false),
  )
