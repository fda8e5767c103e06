import type {} from "./driver.ts"
import type { HeldKey } from "./keys.ts"

/** Tells which key was last sent to find out who has the keyboard. The page sees none of them. */
export const hearProbes = (isProbe: (event: KeyboardEvent) => boolean): void => {
  let probe = ""
  ferrune.listen(window, "keyup", (event: KeyboardEvent) => {
    if (!isProbe(event)) return
    event.stopImmediatePropagation()
    probe = event.key
  })
  ferrune.on("lastProbe", () => probe)
}

/**
 * While a program's input has brought the keyboard here, whatever else is typed is the user's, who meant another place:
 * it is sent on. The program's own keys pass everyone but the page.
 */
export const lendKeyboard = (describe: (event: KeyboardEvent) => HeldKey) => {
  const { on, push } = ferrune
  const LONGEST_MS = 5_000
  const LATE_MS = 1_000
  let expected: string | null = null
  /** Keys from before then may still be on their way here when the keyboard is gone. */
  let end = Number.NEGATIVE_INFINITY

  on("lend", (code: string | null) => {
    expected = code
    end = performance.now() + LONGEST_MS
  })
  on("takeBack", () => {
    end = Math.min(end, performance.now())
  })

  return {
    /** Whose key it is; nothing while the keyboard is not lent. */
    ownerOf: (event: KeyboardEvent): "Program" | "User" | undefined => {
      if (event.timeStamp > end || performance.now() > end + LATE_MS) return undefined
      if (event.code === expected || event.key === expected) return "Program"
      event.preventDefault()
      event.stopImmediatePropagation()
      push("strayKey", describe(event))
      return "User"
    },
  }
}
