import type {} from "../driver/driver.ts"

/**
 * What the user copied stays when a program presses something in a page behind the one that they are on. Chromium takes that page
 * for the one in front, and the press for theirs. Gives what to call when the user pressed a key.
 */
export const keepUsersClipboard = (): (() => void) => {
  const { listen, on } = ferrune
  let isDriven = false
  let isPressedBehind = false
  let mayCopy = false
  const pressed = () => {
    mayCopy = !isPressedBehind
  }
  on("answer", ({ id, answer }) => {
    if (id === "driven") isDriven = answer === "true"
  })
  on("lend", ({ isBorrower, isBehind }) => {
    isPressedBehind = isBorrower && isBehind === true
    if (isBorrower) pressed()
  })
  const end = () => {
    isPressedBehind = false
  }
  on("takeBack", end)
  listen(window, "pointerdown", ({ isTrusted }: Event) => isTrusted && pressed())
  for (const type of ["copy", "cut"])
    listen(window, type, (event: Event) => {
      if (!event.isTrusted || !isDriven || mayCopy) return
      event.preventDefault()
      event.stopImmediatePropagation()
    })
  return pressed
}
