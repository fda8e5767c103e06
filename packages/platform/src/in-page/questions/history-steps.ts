import type { PagePort } from "../../shared/page-port.ts"

/** No event tells of a step that a page takes through its history before the page is asked whether it objects. */
export const announceSteps = ({ ask, replace, apply }: PagePort): void => {
  if (window !== top) return
  const announce = (holder: object, name: string) =>
    replace(holder, name, (native, self, args) => {
      const result = apply(native, self, args)
      ask("step", true, () => apply(native, self, args))
      return result
    })
  for (const name of ["back", "forward", "go"]) announce(History.prototype, name)
  for (const name of ["back", "forward", "traverseTo"]) announce(Navigation.prototype, name)
}
