/**
 * The till, part by part. A part exports one `TillModule` from a folder of its own and stands in `MODULES` below.
 * - `verbs`: what a control with `data-act="verb:argument"` does;
 * - `sheets`: what a sheet of a kind shows; its fields stand in `records/sheets.ts`, `till.open({ kind, … })` opens it;
 * - `screens`: what a place of the root shows; the places stand in `drawing/screens.ts`;
 * - `slots`: what it shows inside another part's screen, where `till.slot(name)` stands;
 * - `inputs`: what typing in a field does; `api`: members of `qevPos`; `start`: runs once, before the first drawing.
 * Change `till.state`, then call `till.render()`: it draws everything, and writes only what changed. Markup comes from
 * `html`, which escapes every value; rows that move carry a `data-key`, and so does whatever scrolls, with what it shows.
 * Fields of a sheet that the till must remember have an entry in `inputs`; the others are read with `till.field(id)`.
 */

import { backOffice } from "./back-office/modules-drawer.ts"
import { catalogue } from "./catalogue/catalogue.ts"
import { customers } from "./customers/customers.ts"
import type { Screens } from "./drawing/screens.ts"
import { floor } from "./floor/floor.ts"
import { header } from "./header/header.ts"
import { input } from "./input/input.ts"
import { items } from "./items/items.ts"
import { memberships } from "./memberships/memberships.ts"
import { openTickets } from "./open-tickets/open-tickets.ts"
import { payment } from "./payment/payment.ts"
import { receipts } from "./receipt/receipt-sheet.ts"
import { connection } from "./register/connection-pill.ts"
import { service } from "./service/service.ts"
import { drawSheet, sheetRouter } from "./sheets/sheet-router.ts"
import { staffSignIn } from "./sheets/staff-sign-in.ts"
import { surroundings } from "./surroundings/surroundings.ts"
import { ticket } from "./ticket/ticket.ts"
import type { TillModule } from "./till.ts"

export const MODULES: ReadonlyArray<TillModule> = [
  connection,
  header,
  sheetRouter,
  staffSignIn,
  ticket,
  catalogue,
  items,
  payment,
  input,
  customers,
  receipts,
  floor,
  openTickets,
  service,
  memberships,
  backOffice,
  surroundings,
]

const merged = <Name extends "verbs" | "sheets" | "inputs" | "screens" | "slots">(
  name: Name,
): NonNullable<TillModule[Name]> => Object.assign({}, ...MODULES.map((module) => module[name]))

export const VERBS = merged("verbs")
const SHEETS = merged("sheets")
export const INPUTS = merged("inputs")
export const SCREENS: Screens = { ...merged("screens"), sheet: (till) => drawSheet(till, SHEETS) }
export const SLOTS = merged("slots")
