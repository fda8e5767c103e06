/*
 * Decides what a tap on a table leads to, and holds the sheets and actions for transferring a
 * ticket and for making, cancelling or seating a reservation. A sheet is opened with its kind and
 * table id, and the action behind its button works on that open sheet or on the current ticket.
 * The action sends to the register, then absorbs the answer or, for a reservation made or cleared
 * offline, writes the expected table entry itself. State is read again after a wait, because the
 * user can move on while the register answers.
 */
import { cancelOr, choices, group, textInput } from "../items/fields.ts"
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { TableState } from "../records/register-state.ts"
import type { OpenSheet, SheetOf } from "../records/sheets.ts"
import type { Ticket } from "../records/ticket.ts"
import { openTableTicket, workOn } from "../ticket/current-ticket.ts"
import { isUnsaved, persistTicket, saveChanges, saveTicket } from "../ticket/save-ticket.ts"
import { openSheetOf, type Till } from "../till.ts"
import { RESERVED_COVERS } from "./tables.ts"

/**
 * An id that the settings don't know gives an empty label, so a title is still built instead of
 * failing.
 */
const labelOf = ({ settings }: Till, tableId: string): string => settings.tableOf.get(tableId)?.label ?? ""

/** What the register will only do later is shown as done. */
const assumeTable = ({ state }: Till, tableId: string, entry: TableState | null): void => {
  // Builds a new record without the table rather than deleting from the old one, so whoever still
  // holds the earlier `tables` doesn't see it change. With `null` the table ends up without an
  // entry, which is read as free everywhere in the floor code.
  const { [tableId]: _before, ...others } = state.register.tables
  state.register.tables = entry === null ? others : { ...others, [tableId]: entry }
}

/** The user may have gone on to another sheet while the register answered. */
const closeAnswered = (till: Till, sheet: OpenSheet | null): void => {
  // Compared by identity, not by kind or table, so a sheet opened meanwhile stays. The render
  // comes in both cases, since the state behind the screen may have changed.
  if (till.state.sheet === sheet) till.state.sheet = null
  till.render()
}

/** What a tap on a table opens. */
export const tableTapped = async (till: Till, tableId: string): Promise<void> => {
  const { state } = till
  // The ticket of this table may still be on its way out. Waiting for it first means that the
  // status read below is the one after it has left.
  const leaving = state.leavingTickets.get(state.register.tables[tableId]?.ticketId ?? "")
  if (leaving !== undefined) {
    await leaving
    // The wait gives the user time to change view or open a sheet. The tap is then dropped, so
    // that it doesn't cover what they are doing now.
    if (state.view !== "floor" || state.sheet !== null) return
  }
  // Must be read after the wait. A table without an entry counts as free, while `occupied` and
  // `bill` both fall through to opening the ticket.
  const status = state.register.tables[tableId]?.status ?? "free"
  if (status === "reserved") till.open({ kind: "reserved", tableId })
  else if (status === "free") {
    // Falls back to 2 only when the establishment sets no default at all; a default of 0 would be
    // kept by `??`.
    till.open({ kind: "covers", tableId, covers: till.settings.establishment.defaultCovers ?? RESERVED_COVERS })
  } else openTableTicket(till, tableId)
}

export const openTransfer = (till: Till): void => {
  if (till.can("transfer")) till.open({ kind: "transfer" })
  else till.toast("Transfert : rôle insuffisant", "error")
}

export const transferSheet = ({ state, settings }: Till): Markup => {
  const { ticket, register } = state
  if (ticket === null) return NOTHING
  // Reserved tables are offered as well as free ones, and a table that the register has no entry
  // for counts as free.
  const isOpen = (tableId: string) => ["free", "reserved"].includes(register.tables[tableId]?.status ?? "free")
  // The ticket's own table is left out by id, whatever its status, so a ticket can't be moved to
  // where it already is.
  const free = settings.tables.filter(({ id }) => id !== ticket.tableId && isOpen(id))
  return sheetShell({
    title: "Transférer la table",
    subtitle: ticket.label,
    body:
      free.length === 0
        ? html`<p class="note">Aucune table libre</p>`
        : choices(free.map(({ id, label, seats }) => ({ act: `moveto:${id}`, label: `Table ${label} · ${seats}p` }))),
  })
}

/** The register has yet to take the ticket, maybe since others sit at its table: it is saved at the new one. */
const saveElsewhere = async (till: Till, ticket: Ticket, tableId: string): Promise<void> => {
  // Taken before the save, so that `closeAnswered` can tell this sheet from one opened during the
  // wait.
  const { sheet } = till.state
  // Changes the ticket in place, and before the save, so that what is persisted already names the
  // new table.
  Object.assign(ticket, { tableId, label: `Table ${labelOf(till, tableId)}` })
  // The sheet closes whatever the answer, but only a status under 400 brings the success message.
  const { status } = await persistTicket(till, true)
  closeAnswered(till, sheet)
  if (status < 400) till.toast("Table transférée", "success")
}

/** What waits of a ticket would take the table that it left. Since it was to move, it may have been left or taken up again. */
const saveMoved = (till: Till, ticketId: string, tableId: string): void => {
  const { ticket, register } = till.state
  const known = register.tickets[ticketId]
  if (known === undefined) return
  // If the ticket is still the current one, it is used as it stands, with what was entered since.
  // Otherwise the working ticket is made from the register's record.
  const moved = ticket?.id === ticketId ? ticket : workOn(till, known)
  // The table and label are set on a new object, after the spread so that they win over the old
  // ones. The save isn't awaited, so the transfer finishes without it.
  void saveTicket(till, { ...moved, tableId, label: `Table ${labelOf(till, tableId)}` })
}

export const moveTicketTo = async (till: Till, toTableId: string): Promise<void> => {
  // Both are kept from before the waits. By the time the register answers, the current ticket or
  // sheet may be another, and the checks below compare with these.
  const { ticket, sheet } = till.state
  if (ticket === null) return
  if (ticket.no === null && isUnsaved(till, ticket.id)) return saveElsewhere(till, ticket, toTableId)
  // A save that arrives later, or waits in the queue, would put the ticket back.
  await saveChanges(till)
  const { status, j, offline } = await till.register.send("moveTicket", { ticketId: ticket.id, toTableId })
  // Returns before the sheet is closed, so another table can be picked straight away.
  if (status >= 400) return till.toast("Table occupée", "error")
  till.register.absorb(j)
  if (offline || isUnsaved(till, ticket.id)) saveMoved(till, ticket.id, toTableId)
  const { tableId, label } = till.state.register.tickets[ticket.id] ?? ticket
  // Copies only the table and the label, and only if the same ticket is still current. Replacing
  // the whole ticket would lose lines entered during the wait.
  if (till.state.ticket?.id === ticket.id) Object.assign(till.state.ticket, { tableId, label })
  closeAnswered(till, sheet)
  till.toast("Table transférée", "success")
}

/**
 * The ids `res-name`, `res-time` and `res-cov` are the ones that `saveReservation` reads back, so
 * they have to change together.
 */
export const reserveSheet = (till: Till, { tableId }: SheetOf<"reserve">): Markup =>
  sheetShell({
    title: `Réserver la table ${labelOf(till, tableId)}`,
    body: html`
      ${group("Nom", textInput("res-name", { placeholder: "Nom du client" }))}
      ${group("Heure", textInput("res-time", { value: "20:00", placeholder: "20:00" }))}
      ${group("Couverts", textInput("res-cov", { value: "2", mode: "numeric" }))}
    `,
    footer: cancelOr("res-save", "Réserver"),
  })

/**
 * The reservation starts from the covers sheet, which supplies the table; with another sheet open
 * nothing happens. Focus is asked for last, because the name field belongs to the new sheet.
 */
export const openReserve = (till: Till): void => {
  const sheet = openSheetOf(till, "covers")
  if (sheet === null) return
  till.open({ kind: "reserve", tableId: sheet.tableId })
  till.focusSoon("res-name")
}

export const saveReservation = async (till: Till): Promise<void> => {
  const sheet = openSheetOf(till, "reserve")
  if (sheet === null) return
  // `parseInt` reads the leading digits, so "4 pers" gives 4. An empty field gives NaN and "0"
  // gives 0, and both become 2 through `||`.
  const covers = Number.parseInt(till.field("res-cov") ?? "", 10) || RESERVED_COVERS
  // The fields are read before the request, while the sheet that holds them is still open.
  const reservation = { name: till.field("res-name") ?? "", time: till.field("res-time") ?? "", covers }
  const { tableId } = sheet
  const { status, j, offline } = await till.register.send("reserve", { tableId, ...reservation })
  if (status >= 400) return till.toast("Impossible", "error")
  // The entry takes the same name, time and covers that were sent, so the plan shows the
  // reservation before the register has dealt with it.
  if (offline) assumeTable(till, tableId, { status: "reserved", ...reservation })
  else till.register.absorb(j)
  closeAnswered(till, sheet)
  till.toast("Réservation enregistrée", "success")
}

export const reservedSheet = (till: Till, { tableId }: SheetOf<"reserved">): Markup => {
  // The entry may have gone since the sheet was opened. The empty object then leaves name and time
  // undefined, which the subtitle filters out, and covers at 2.
  const { name, time, covers = RESERVED_COVERS } = till.state.register.tables[tableId] ?? {}
  return sheetShell({
    title: `Table ${labelOf(till, tableId)} réservée`,
    subtitle: [name, time, `${covers} couv.`].filter(Boolean).join(" · "),
    body: html`<p class="note">Installer les clients ouvre la table avec ${covers} couverts.</p>`,
    footer: html`
      <button type="button" class="button danger" data-act="res-clear">Annuler la résa</button>
      <button type="button" class="button primary" data-act="res-seat">Installer</button>
    `,
  })
}

/**
 * Cancelling and seating both free the table first and differ only in `then`, which runs once the
 * register hasn't refused.
 */
const clearReservation = async (till: Till, then: (tableId: string, covers: number) => void): Promise<void> => {
  const sheet = openSheetOf(till, "reserved")
  if (sheet === null) return
  const { tableId } = sheet
  // Read before the request, since clearing removes the entry that holds the covers. Seating a
  // reservation for 6 would otherwise open the table with the fallback of 2.
  const { covers = RESERVED_COVERS } = till.state.register.tables[tableId] ?? {}
  const { status, j, offline } = await till.register.send("clearReserve", { tableId })
  // Comes before the status check, so the answer to a refused request is absorbed too and the
  // render at the end shows it.
  if (offline) assumeTable(till, tableId, null)
  else till.register.absorb(j)
  if (status >= 400) till.toast("Impossible", "error")
  else {
    // The sheet is closed before `then` runs, so that whatever `then` opens isn't closed by this
    // line.
    if (till.state.sheet === sheet) till.state.sheet = null
    then(tableId, covers)
  }
  till.render()
}

export const cancelReservation = (till: Till): Promise<void> => clearReservation(till, () => {})

/** The guests are there: their table opens. */
export const seatReservation = (till: Till): Promise<void> =>
  clearReservation(till, (tableId, covers) => openTableTicket(till, tableId, covers))
