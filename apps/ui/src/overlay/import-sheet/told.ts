import type { ComponentChildren } from "preact"

/** What an import says of itself while there is nothing to choose. A sheet and a step of the welcome each draw it their way. */
export type ImportTold =
  | {
      readonly _tag: "Scanning"
      readonly title: string
      readonly detail: string
      readonly bars: number
      /** The first finding is the largest. */
      readonly tall?: boolean
    }
  | {
      readonly _tag: "Importing"
      readonly detail: string
      /** What it is doing now. */
      readonly step: string
      readonly part: number
      readonly finished?: number
      readonly total?: number
      /** The system may ask for a password. */
      readonly opensKeychain?: boolean
    }
  | {
      readonly _tag: "Done"
      readonly title: string
      readonly summary: ComponentChildren
      readonly brought: boolean
      readonly skipped: string | null
      readonly problems: ReadonlyArray<string>
    }
