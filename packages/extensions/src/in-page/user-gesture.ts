import { answering, type Call } from "./calls.ts"

type Request = (wanted: object) => Promise<unknown>

const OF_THE_USER = ["action.onClicked", "commands.onCommand", "contextMenus.onClicked"]
/** As long as Chromium takes a click in a page for the cause of what follows. */
const LASTS_MS = 5_000

/** The user has just clicked or pressed a key in this document. */
export const isActive = (): boolean => navigator.userActivation?.isActive === true

/** Whether a click or key of the user led to what the extension does. `native` is Chromium's own `permissions.request`. */
export const makeGestures = (native: Request | undefined) => {
  let last = Number.NEGATIVE_INFINITY
  const note = () => {
    last = performance.now()
  }
  return {
    note,
    hear: (event: string) => {
      if (OF_THE_USER.includes(event)) note()
    },
    /** Of events that we bring Chromium knows nothing. All else it tells when it is asked for no permission. */
    isByUser: async (): Promise<boolean> => {
      if (performance.now() - last < LASTS_MS || native === undefined) return true
      return native({}).then(
        () => true,
        (cause: Error) => !cause.message.includes("user gesture"),
      )
    },
  }
}

/** What would come upon the user unasked, with what Chromium says then. */
const ONLY_BY_USER = [
  ["permissions", "request", "This function must be called during a user gesture"],
  ["sidePanel", "open", "`sidePanel.open()` may only be called in response to a user gesture."],
] as const

export const askOnlyAfterGesture = (
  chrome: Readonly<Record<string, unknown>>,
  call: Call,
  isByUser: () => boolean | Promise<boolean>,
): void => {
  for (const [space, name, refusal] of ONLY_BY_USER) {
    const run = answering(async (...args: ReadonlyArray<unknown>) => {
      if (!(await isByUser())) throw new Error(refusal)
      return call(`${space}.${name}`, args)
    })
    if (chrome[space]) Object.assign(chrome[space], { [name]: run })
  }
}
