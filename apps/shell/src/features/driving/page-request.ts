import { Schema } from "effect"
import type { RefRange } from "./tabs.ts"

type OnElement<Op extends string, Fields = unknown> = { readonly op: Op; readonly ref: string } & Fields

/** What the page driver asks of the script in a frame. */
export type PageRequest =
  | {
      readonly op: "snapshot"
      /** The refs of this document that have arrived. */
      readonly known: RefRange
      /** The number of the next ref. */
      readonly base: number
      readonly ref: string | null
      readonly urls: boolean
    }
  | {
      readonly op: "throughFrame"
      readonly token: string
      readonly x: number
      readonly y: number
      /** Fail when the point lies on something else. */
      readonly hit: boolean
    }
  /** Fails when a click there would go to a frame of another site. */
  | { readonly op: "staysHere"; readonly x: number; readonly y: number }
  | { readonly op: "text"; readonly ref: string | null; readonly maxChars: number }
  | {
      readonly op: "check"
      readonly text: string | null
      readonly textGone: string | null
      readonly ref: string | null
    }
  | { readonly op: "address" | "focused" }
  /**
   * Replaces what is selected in the focused field, or all of the one that is named; an empty text deletes it. Secrets are
   * only typed when allowed.
   */
  | { readonly op: "insertText"; readonly text: string; readonly isAllowed: boolean; readonly into: string | null }
  | OnElement<"readValue" | "field" | "fileInput" | "scrollInto" | "rect" | "corner" | "focus" | "locate">
  | OnElement<"selectOptions", { readonly values: ReadonlyArray<string> }>
  | OnElement<"setValue", { readonly value: string }>

const answer = <Fields extends Schema.Struct.Fields>(fields: Fields) =>
  Schema.Struct({ ok: Schema.Literal(true), ...fields })

const place = { x: Schema.Finite, y: Schema.Finite }
const scrolled = { scrollX: Schema.Finite, scrollY: Schema.Finite }

export const PageFailure = Schema.Struct({
  ok: Schema.Literal(false),
  reason: Schema.Literals(["StaleRef", "NotActionable", "Invalid"]),
  message: Schema.String,
})

const FlatOutline = Schema.Struct({
  lines: Schema.Array(Schema.String),
  depths: Schema.Array(Schema.Number),
  kinds: Schema.Array(Schema.Number),
  frames: Schema.Record(Schema.String, Schema.String),
})

export const Ok = answer({})
export const Address = answer({ address: Schema.String })
export const SnapshotResult = answer({
  address: Schema.String,
  outline: FlatOutline,
  from: Schema.Int,
  next: Schema.Int,
})
export const TextResult = answer({ address: Schema.String, text: Schema.String, truncated: Schema.Boolean })
const corner = Schema.Struct(place)
export const Corner = answer({ corner, isAnimated: Schema.Boolean })
export const Point = answer({ ...place, corner, moved: Schema.Boolean })
export const Focused = answer({ sensitive: Schema.Boolean, mode: Schema.Literals(["type", "set", "editor"]) })
export const Value = answer({ value: Schema.String })
export const Field = answer({
  kind: Schema.Literals(["checkbox", "radio", "select", "set", "type"]),
  checked: Schema.Boolean,
  sensitive: Schema.Boolean,
})
export const FocusedElement = answer({
  sensitive: Schema.Boolean,
  /** Some elements hear keys, though they are no fields. */
  takes: Schema.NullOr(Schema.Literals(["Text", "Keys"])),
  frame: Schema.NullOr(Schema.String),
})
export const Box = answer({ ...place, width: Schema.Finite, height: Schema.Finite, ...scrolled })
export const ThroughFrame = answer({ ...place, ...scrolled, moved: Schema.Boolean })
export const Checked = answer({ done: Schema.Boolean })
