import type { PagePort } from "../../shared/page-port.ts"

/** A page that opens a window by itself gets none, as everywhere, and its user is told. */
export const refuseWindows = ({ ask, replace, apply }: PagePort): void => {
  const activation = navigator.userActivation
  replace(globalThis, "open", (native, self, args) => {
    const [url, target] = [`${args[0] ?? ""}`, `${args[1] ?? "_blank"}`]
    // One with a name may be there already, and is only sent elsewhere.
    const isNew = url !== "" && (target === "" || target.toLowerCase() === "_blank")
    if (activation.isActive || !isNew) return apply(native, self, args)
    ask("blocked", URL.parse(url, document.baseURI)?.href ?? "", () => {})
    return null
  })
}
