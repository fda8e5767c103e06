/*
 * Describes, as schemas only, what can be asked of a page: each request has a name, a payload, a
 * result and ControlError as its failure. Requests that read answer with content, those that act
 * answer with the page's status, and `eval` is the exception with a string. The wording for agents
 * sits on the fields themselves, so changing a description changes what agents are told.
 */
import { Schema } from "effect"
import * as Rpc from "effect/rpc/Rpc"
import { ControlError } from "./control-error.ts"
import { optional, ref, tab, timeout, told } from "./fields.ts"
import { Bytes } from "./image.ts"
import { PageStatus, PageText, Snapshot } from "./results.ts"

/**
 * Named in lower case so that requests can take it with the shorthand property.
 */
const error = ControlError
/**
 * Spread into a request after its payload, so that a change of the shared result reaches all of
 * them at once.
 */
const acts = { success: PageStatus, error }

/**
 * `as const` keeps a tuple, in which every request has its own exact type. `find` shares the
 * result schema of `snapshot`, so both answers can be handled alike. An optional field is one
 * whose key may be absent; a key that is present with undefined doesn't fit the schema.
 */
export const READING_REQUESTS = [
  Rpc.make("snapshot", {
    payload: {
      tab,
      interactive: optional(Schema.Boolean, "Only elements an agent can act on, as a flat list"),
      compact: optional(Schema.Boolean, "Drop unnamed structural elements"),
      depth: optional(Schema.Int, "How deep to nest"),
      ref: optional(Schema.String, "Only this element's subtree"),
      urls: optional(Schema.Boolean, "Show link targets"),
    },
    success: Snapshot,
    error,
  }),
  Rpc.make("find", {
    payload: { tab, text: told(Schema.String, "Text or /regex/ to find in the snapshot") },
    success: Snapshot,
    error,
  }),
  Rpc.make("text", {
    payload: { tab, ref: optional(Schema.String, "Only this element's text") },
    success: PageText,
    error,
  }),
  Rpc.make("screenshot", {
    payload: {
      tab,
      fullPage: optional(Schema.Boolean, "The whole page, not just the viewport"),
      ref: optional(Schema.String, "Only this element"),
    },
    success: Bytes,
    error,
  }),
] as const

/**
 * One string serves every kind of field, so a ticked checkbox is { ref: "e12", value: "true" }
 * with the text and not a boolean.
 */
const FormField = Schema.Struct({
  ref,
  value: told(Schema.String, 'Text for a field, "true" or "false" for a checkbox or radio, an option for a select'),
})

/**
 * A ref is required where the action needs a target, as in `click` or `fill`, and optional in
 * `scroll` and `wait`. `type` and `press` take none. All fields of `scroll` and `wait` are
 * optional, so the schema accepts even an empty payload and doesn't rule out combinations such as
 * `text` with `ms`. Scroll distances may be fractions but not NaN or infinite, while waiting times
 * must be whole numbers.
 */
export const ACTING_REQUESTS = [
  Rpc.make("click", {
    payload: {
      tab,
      ref,
      button: optional(Schema.Literals(["left", "right", "middle"]), "Default left"),
      double: optional(Schema.Boolean, "Double-click"),
    },
    ...acts,
  }),
  Rpc.make("hover", { payload: { tab, ref }, ...acts }),
  Rpc.make("fill", {
    payload: {
      tab,
      ref,
      text: told(Schema.String, "Replaces the field's text"),
      submit: optional(Schema.Boolean, "Press Enter after"),
    },
    ...acts,
  }),
  Rpc.make("fill_form", {
    payload: { tab, fields: told(Schema.Array(FormField), "The fields to fill, each by ref") },
    ...acts,
  }),
  Rpc.make("type", { payload: { tab, text: told(Schema.String, "Typed into whatever has focus") }, ...acts }),
  Rpc.make("press", {
    payload: { tab, key: told(Schema.String, "A key or chord: Enter, Escape, Meta+a, Shift+Tab") },
    ...acts,
  }),
  Rpc.make("select", {
    payload: { tab, ref, values: told(Schema.Array(Schema.String), "Options to choose, by value or label") },
    ...acts,
  }),
  Rpc.make("scroll", {
    payload: {
      tab,
      ref: optional(Schema.String, "Scroll this element into view"),
      dx: optional(Schema.Finite, "Pixels; positive scrolls right"),
      dy: optional(Schema.Finite, "Pixels; positive scrolls down"),
    },
    ...acts,
  }),
  Rpc.make("upload", {
    payload: { tab, ref, files: told(Schema.Array(Schema.String), "Absolute paths") },
    ...acts,
  }),
  Rpc.make("wait", {
    payload: {
      tab,
      text: optional(Schema.String, "Until this text shows"),
      textGone: optional(Schema.String, "Until this text is gone"),
      ref: optional(Schema.String, "Until this element is visible"),
      load: optional(Schema.Boolean, "Until the page has loaded"),
      ms: optional(Schema.Int, "Just wait this long"),
      timeout,
    },
    ...acts,
  }),
  Rpc.make("eval", {
    payload: { tab, expression: told(Schema.String, "JavaScript run in the page") },
    success: Schema.String,
    error,
  }),
] as const

/**
 * A single request and not a list, so it has to be added by itself wherever the two lists are
 * spread. `accept` has no default: leaving it out fails to decode, so the choice between OK and
 * Cancel is always explicit.
 */
export const DIALOG_REQUEST = Rpc.make("dialog", {
  payload: {
    tab,
    accept: told(Schema.Boolean, "true accepts (OK), false dismisses (Cancel)"),
    text: optional(Schema.String, "What to answer a prompt with"),
  },
  ...acts,
})
