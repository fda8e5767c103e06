import type { QuarnPilotId } from "@ferrune/protocol"

export type OpenPage = {
  readonly id: QuarnPilotId
  /** Counts the frames, each of which loads the page once. */
  readonly load: number
  readonly status: "Opening" | "Ready" | "Failed"
  /** Shown as wide as a phone. */
  readonly narrow: boolean
}

export type Model = { readonly page: OpenPage | null }
