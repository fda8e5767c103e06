/*
 * Ties the home view into the till: its screen, the sheets for moving and reserving, and the
 * actions that the drawn buttons name. Filter actions all go through one helper that alters the
 * shared floor state and then renders.
 */
import type { TableStatus } from "../records/register-state.ts"
import type { TillState } from "../state.ts"
import type { Till, TillModule } from "../till.ts"
import { counterHome } from "./counter-home.ts"
import { floorPlan } from "./floor-plan.ts"
import {
  cancelReservation,
  moveTicketTo,
  openReserve,
  openTransfer,
  reservedSheet,
  reserveSheet,
  saveReservation,
  seatReservation,
  tableTapped,
  transferSheet,
} from "./table-sheets.ts"

/**
 * Merges, so filters that are not named keep their value; the assignment has to precede the render
 * that reads it.
 */
const change = (till: Till, filters: Partial<TillState["floor"]>): void => {
  Object.assign(till.state.floor, filters)
  till.render()
}

const showAll = (till: Till): void => {
  // The mode is left out on purpose of the reset: a list stays a list.
  change(till, { section: "all", status: "all", search: "" })
  till.focusSoon("floor-search")
}

/** The home screen: a room with tables, or a counter. */
export const floor: TillModule = {
  screens: { floor: (till) => (till.settings.features.floor ? floorPlan(till) : counterHome(till)) },
  sheets: { transfer: transferSheet, reserve: reserveSheet, reserved: reservedSheet },
  verbs: {
    sec: (till, section) => change(till, { section }),
    // The argument is what follows the colon in data-act: "floorstatus:free" gives "free".
    floorstatus: (till, status) => change(till, { status: status as TableStatus | "all" }),
    floormode: (till, mode) => change(till, { mode: mode === "list" ? "list" : "map" }),
    floorreset: showAll,
    table: tableTapped,
    transfer: openTransfer,
    moveto: moveTicketTo,
    "reserve-from": openReserve,
    "res-save": saveReservation,
    "res-clear": cancelReservation,
    "res-seat": seatReservation,
  },
  inputs: { "floor-search": (till, { value = "" }) => change(till, { search: value }) },
}
