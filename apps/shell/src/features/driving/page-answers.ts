/*
 * Schemas for what the script in a frame answers to the page driver. `answer` adds `ok: true` to
 * the fields of a success, while PageFailure has `ok: false` with a reason, so `ok` alone tells
 * the two apart. A caller such as the reading code passes the schema that fits its request to
 * `frames.script`.
 */
import { Schema } from "effect"

const answer = <Fields extends Schema.Struct.Fields>(fields: Fields) =>
  Schema.Struct({ ok: Schema.Literal(true), ...fields })

/**
 * Finite refuses NaN and infinities, which would otherwise spread through the sums made with these
 * coordinates.
 */
const place = { x: Schema.Finite, y: Schema.Finite }
const scrolled = { scrollX: Schema.Finite, scrollY: Schema.Finite }

export const PageFailure = Schema.Struct({
  ok: Schema.Literal(false),
  reason: Schema.Literals(["StaleRef", "NotActionable", "Invalid"]),
  message: Schema.String,
})

/**
 * A tree laid flat: the same index in `lines`, `depths` and `kinds` describes one node, parents
 * before their children. Depths 0, 1, 1, 0 mean two top nodes, the first with two children.
 * `frames` is keyed by that index and has entries just for nodes that hold a frame.
 */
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
const box = { ...place, width: Schema.Finite, height: Schema.Finite }
export const Box = answer({ ...box, ...scrolled })
export const Secrets = answer({ secrets: Schema.Array(Schema.Struct(box)), density: Schema.Finite })
export const ThroughFrame = answer({ ...place, ...scrolled, moved: Schema.Boolean })
export const Checked = answer({ done: Schema.Boolean })
