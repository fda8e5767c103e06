import { answering, type Call } from "./calls.ts"

type Request = (wanted: object) => Promise<unknown>

const REFUSAL = "This function must be called during a user gesture"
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

export const askOnlyAfterGesture = (
  permissions: unknown,
  call: Call,
  isByUser: () => boolean | Promise<boolean>,
): void => {
  if (permissions === undefined) return
  const request = answering(async (wanted: object) => {
    if (!(await isByUser())) throw new Error(REFUSAL)
    return call("permissions.request", [wanted])
  })
  Object.assign(permissions as object, { request })
}
