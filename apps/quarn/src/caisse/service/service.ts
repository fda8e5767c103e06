import { typedAmount } from "../rules/typed-amount.ts"
import { openSheetOf, type Till, type TillModule } from "../till.ts"
import { closeService } from "./close-service.ts"
import { closingSheet, leaveClosing, printClosing } from "./closing-sheet.ts"
import { serviceSheet } from "./service-sheet.ts"

const UNAVAILABLE = "Ouverture de service indisponible hors ligne"
const IMPOSSIBLE = "Ouverture impossible"

/** Answers why the service isn't open with this much cash, if it isn't. */
const openWith = async (till: Till, float: number): Promise<string | null> => {
  const { state, register } = till
  const isOpen = async (): Promise<boolean> => {
    await register.poll()
    return state.register.shift?.open === true
  }
  const isAsAsked = (): boolean => state.register.shift?.float === float
  // An earlier try may have opened it without an answer, or another till, whose cash it then keeps.
  if (await isOpen()) return isAsAsked() ? null : IMPOSSIBLE
  const { status, j, offline } = await register.send("openShift", { float })
  if (!offline && status < 400) register.absorb(j)
  else if (status === 403) return "Ouverture : rôle insuffisant"
  else if (!((await isOpen()) && isAsAsked())) return j.message || (offline ? UNAVAILABLE : IMPOSSIBLE)
  return null
}

const openShift = async (till: Till): Promise<void> => {
  const { state, register, settings } = till
  if (state.busy.service) return
  if (!register.online()) return till.toast(UNAVAILABLE, "error")
  state.busy.service = true
  const problem = await openWith(till, typedAmount(till.field("svc-float") ?? "")).finally(() => {
    state.busy.service = false
  })
  if (problem === null && openSheetOf(till, "service") !== null) state.sheet = null
  till.render()
  if (problem === null) till.toast(settings.words.shiftOpened, "success")
  else till.toast(problem, "error")
}

/** The till's working day: it opens with some cash and closes with a report. */
export const service: TillModule = {
  sheets: { service: serviceSheet, zreport: closingSheet },
  verbs: {
    service: (till) => till.open({ kind: "service" }),
    "svc-open": openShift,
    "svc-close": closeService,
    "z-print": printClosing,
    "z-close": leaveClosing,
  },
}
