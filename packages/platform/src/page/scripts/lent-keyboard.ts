import type { HeldKey } from "./keys.ts"

/**
 * While a program's input has brought the keyboard here, whatever else is typed is the user's, who meant another place.
 * It is kept for there. The program's own keys pass everyone but the page.
 */
export const lendKeyboard = (describe: (event: KeyboardEvent) => HeldKey) => {
  const { on } = ferrune
  const LONGEST_MS = 1_000
  let kept: Array<HeldKey> | undefined
  let expected: string | null = null
  let deadline: number | undefined

  const end = (): string => {
    const keys = kept ?? []
    kept = undefined
    clearTimeout(deadline)
    return JSON.stringify(keys)
  }
  on("lend", (code: string | null) => {
    kept = []
    expected = code
    deadline = window.setTimeout(end, LONGEST_MS)
  })
  on("takeBack", end)

  return {
    /** Whose key it is; nothing while the keyboard is not lent. */
    ownerOf: (event: KeyboardEvent): "Program" | "User" | undefined => {
      if (kept === undefined) return undefined
      if (event.code === expected || event.key === expected) return "Program"
      event.preventDefault()
      event.stopImmediatePropagation()
      if (event.type === "keydown") kept.push(describe(event))
      return "User"
    },
  }
}
