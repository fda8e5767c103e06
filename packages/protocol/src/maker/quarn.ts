/*
 * Names the offline pilots, gives each a title and an address, and finds a pilot by that address.
 */
import { Schema } from "effect"

export const QuarnPilotId = Schema.Literals(["tools", "manage", "caisse"])
export type QuarnPilotId = typeof QuarnPilotId.Type

export interface QuarnPilot {
  readonly id: QuarnPilotId
  readonly title: string
  readonly url: string
}

/** The offline pages that ship with the browser. */
export const quarnPilots: ReadonlyArray<QuarnPilot> = [
  { id: "tools", title: "Outils", url: "ferrune-quarn://tools/" },
  { id: "manage", title: "Gestion", url: "ferrune-quarn://manage/" },
  { id: "caisse", title: "Caisse", url: "ferrune-quarn://caisse/" },
]

export const quarnPilot = (address: string): QuarnPilot | undefined =>
  quarnPilots.find((pilot) => pilot.url === address)
