import type { FloorTable } from "../records/floor.ts"
import type { RegisterTicket, TableState, TableStatus } from "../records/register-state.ts"
import { elapsedLabel } from "../rules/elapsed.ts"
import { eur } from "../rules/money.ts"
import { counted } from "../rules/text.ts"
import type { Till } from "../till.ts"

export const STATUS_LABELS: Readonly<Record<TableStatus, string>> = {
  free: "Libre",
  occupied: "En cours",
  bill: "À encaisser",
  reserved: "Réservée",
}

/** Covers of a reservation that doesn't say. */
export const RESERVED_COVERS = 2

/** A table of the room with what the register knows of it. */
export interface LiveTable {
  readonly table: FloorTable
  readonly status: TableStatus
  readonly entry: TableState
  readonly ticket: RegisterTicket | undefined
  /** Guests' orders, by the table's own code, that the staff hasn't taken yet. */
  readonly waiting: number
}

export const liveTable = ({ state }: Till, table: FloorTable): LiveTable => {
  const { tables, tickets, qrWait } = state.register
  const entry = tables[table.id] ?? {}
  return {
    table,
    entry,
    status: entry.status ?? "free",
    ticket: tickets[entry.ticketId ?? ""],
    waiting: Number(qrWait?.[table.id]) || 0,
  }
}

export const sectionName = ({ settings }: Till, { sectionId }: FloorTable): string =>
  settings.establishment.floor?.sections?.find(({ id }) => id === sectionId)?.name ?? ""

const low = (text: string): string => text.trim().toLocaleLowerCase("fr")

/** Whether a table is among those that the search, the zone and the state leave. */
export const isShown = (till: Till, { table, status }: LiveTable): boolean => {
  const { section, status: wanted, search } = till.state.floor
  const text = low(search)
  return (
    (section === "all" || section === table.sectionId) &&
    (wanted === "all" || wanted === status) &&
    (text === "" || low(`Table ${table.label} ${sectionName(till, table)}`).includes(text))
  )
}

/** Everything about a table, for who can't see it. */
export const tableText = ({ table, status, entry, ticket, waiting }: LiveTable): string => {
  const parts = [`Table ${table.label}`, STATUS_LABELS[status], counted(table.seats, "place")]
  if (ticket !== undefined) {
    parts.push(ticket.covers ? `${ticket.covers} couverts` : "couverts à saisir", eur(ticket.total))
    parts.push(`ouverte depuis ${elapsedLabel(ticket.openedAt)}`)
  }
  if (waiting > 0) parts.push(counted(waiting, "commande à table en attente", "commandes à table en attente"))
  if (status === "reserved") {
    parts.push(entry.name || "Réservation", ...(entry.time ? [entry.time] : []))
    parts.push(`${entry.covers ?? RESERVED_COVERS} couverts`)
  }
  return parts.join(", ")
}
