import type { PagePort } from "../../shared/page-port.ts"

/** Chromium's preview lies over the whole window: a page that a program drives prints only once its user turns to it. */
export const printInSight = ({ ask, hear, replace, apply }: PagePort): void => {
  let isDriven = false
  hear("driven", (news) => {
    isDriven = news === "true"
  })
  replace(globalThis, "print", (native, self, args) => {
    if (!isDriven) return apply(native, self, args)
    ask("print", true, (answer) => {
      if (answer === "granted") apply(native, self, args)
    })
    return undefined
  })
}
