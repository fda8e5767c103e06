import type { PagePort } from "../../shared/page-port.ts"

/** Chromium lays these dialogs over the whole window. They wait until the page is in front, as in a tab of Chromium's own. */
export const waitForSight = ({ ask, hear, replace, apply, refusal }: PagePort): void => {
  const Later = Promise
  const { toLowerCase } = ""
  const { then: whenSettled } = Promise.prototype
  const isHidden = Object.getOwnPropertyDescriptor(Document.prototype, "hidden")?.get as () => boolean
  /** A program has the page, which then takes itself for shown wherever it lies. */
  let isDriven = false
  hear("driven", (news) => {
    isDriven = news === "true"
  })
  /** Its user has turned away too many questions. */
  let isSilenced = false
  hear("silenced", (news) => {
    isSilenced = news === "true"
  })
  const isInFront = () => !isDriven && !isSilenced && !apply(isHidden, document, [])

  const { userActivation } = navigator
  const isActive = Object.getOwnPropertyDescriptor(UserActivation.prototype, "isActive")?.get as () => boolean
  let hasPrinted = false
  /** A page stands still while it prints, and hears that it is silenced only if it goes on before it prints again. */
  const mayPrint = () => {
    const isFirst = !hasPrinted || apply(isActive, userActivation, [])
    hasPrinted = true
    return isFirst && isInFront()
  }
  let isPrinting = false
  const printLater = (print: () => unknown) => {
    if (isPrinting) return
    isPrinting = true
    ask("sight", true, () => {
      isPrinting = false
      print()
    })
  }
  replace(globalThis, "print", (native, self, args) => {
    if (mayPrint()) return apply(native, self, args)
    return printLater(() => apply(native, self, args))
  })
  replace(Document.prototype, "execCommand", (native, self, args) => {
    if (args.length === 0) return apply(native, self, args)
    // What the page hands over may be another text each time that it is read.
    const command = `${args[0]}`
    const act = () => apply(native, self, [command, args[1], args[2]])
    if (apply(toLowerCase, command, []) !== "print" || mayPrint()) return act()
    printLater(act)
    return true
  })

  // What the user copied is theirs, and no page behind the one that they are on replaces it.
  if (globalThis.Clipboard)
    for (const name of ["write", "writeText"])
      replace(Clipboard.prototype, name, (native, self, args) => {
        if (!isDriven) return apply(native, self, args)
        return new Later((resolve, reject) =>
          ask("copy", true, (answer) =>
            answer === "granted" ? resolve(apply(native, self, args)) : reject(refusal()),
          ),
        )
      })

  if (!globalThis.CredentialsContainer) return
  for (const name of ["get", "create"])
    replace(CredentialsContainer.prototype, name, (native, self, args) => {
      if (isInFront()) {
        const answer = apply(native, self, args) as Promise<unknown>
        apply(whenSettled, answer, [undefined, () => ask("turnedAway", true, () => {})])
        return answer
      }
      return new Later((resolve, reject) => {
        const { signal } = (args[0] ?? {}) as CredentialRequestOptions
        const leave = () => reject(signal?.reason)
        if (signal?.aborted) leave()
        signal?.addEventListener("abort", leave)
        ask("sight", true, () => (signal?.aborted ? leave() : resolve(apply(native, self, args))))
      })
    })
}
