import { typedAmount } from "../rules/typed-amount.ts"
import { openSheetOf, type Till, type TillModule } from "../till.ts"
import { closeService } from "./close-service.ts"
import { closingSheet, leaveClosing, printClosing } from "./closing-sheet.ts"
import { serviceSheet } from "./service-sheet.ts"

const openShift = async (till: Till): Promise<void> => {
  const { state, register, settings } = till
  if (state.busy.service) return
  const unavailable = "Ouverture de service indisponible hors ligne"
  if (!register.online()) return till.toast(unavailable, "error")
  const float = typedAmount(till.field("svc-float") ?? "")
  state.busy.service = true
  const { status, j, offline } = await register.send("openShift", { float }).finally(() => {
    state.busy.service = false
  })
  if (offline) return till.toast(unavailable, "error")
  if (status >= 400) {
    return till.toast(status === 403 ? "Ouverture : rôle insuffisant" : j.message || "Ouverture impossible", "error")
  }
  register.absorb(j)
  if (openSheetOf(till, "service") !== null) state.sheet = null
  till.render()
  till.toast(settings.words.shiftOpened, "success")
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
