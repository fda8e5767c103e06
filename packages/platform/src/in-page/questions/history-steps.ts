import type { PagePort } from "../../shared/page-port.ts"

/** No event tells of a step that a page takes through its history before the page is asked whether it objects. */
export const announceSteps = ({ ask, hear, replace, apply }: PagePort): void => {
  if (window !== top) return
  const announce = (holder: object, name: string) =>
    replace(holder, name, (native, self, args) => {
      const result = apply(native, self, args)
      ask("step", true, () => apply(native, self, args))
      return result
    })
  for (const name of ["back", "forward", "go"]) announce(History.prototype, name)
  for (const name of ["back", "forward", "traverseTo"]) announce(Navigation.prototype, name)

  /** A tab that slept has more of a history than Chromium knows of. */
  let isLonger = false
  hear("longer", (news) => {
    isLonger = news === "true"
  })
  const lead = (name: string, stepOf: (args: ReadonlyArray<unknown>) => number) =>
    replace(History.prototype, name, (native, self, args) => {
      const step = isLonger ? stepOf(args) : 0
      return step === 0 ? apply(native, self, args) : ask("lead", step, () => {})
    })
  lead("back", () => -1)
  lead("forward", () => 1)
  lead("go", ([step]) => (step as number) | 0)
}
