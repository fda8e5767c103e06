/*
 * Writes values into the fields of a driven tab, partly by requests to the page script and partly
 * by the clicks, key presses and text insertion of `Acting`. Each ref is parsed first, and what
 * the page then tells of the field decides how it is written. `fillForm` takes fields one after
 * another and hands each to `setBox`, `selectOptions` or `fill`. Apart from an editor's text, what
 * `fill` and `setBox` write is read back, so that a page which undoes it leads to a failure.
 */
import { type ControlError, fail, staleRef } from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { type Acting, whenActionable } from "./acting.ts"
import type { Frames } from "./frames.ts"
import { Field, Focused, Ok, Value } from "./page-answers.ts"
import { lookupExpression } from "./page-script.ts"

const FORMATS = "(write times as 14:30, dates as 2024-05-31, months as 2024-05, weeks as 2024-W22, colors as #rrggbb)"

const SELECT_ALL = process.platform === "darwin" ? "Meta+a" : "Control+a"

export interface FormField {
  readonly ref: string
  readonly value: string
}

/** Asked before anything is written into a field; its failure ends the filling. */
type BeforeWriting = (sensitive: boolean) => Effect.Effect<void, ControlError>
type BeforeField = (ref: string, sensitive: boolean) => Effect.Effect<void, ControlError>

/** Fills the fields of pages. */
export const makeForms = (frames: Frames, { click, press, insertInto }: Acting) => {
  const selectOptions = Effect.fnUntraced(function* (tab: TabId, input: string, values: ReadonlyArray<string>) {
    const ref = yield* frames.refOf(input)
    yield* frames.onRef(tab, { op: "selectOptions", ref, values }, Ok)
  })

  // Gives what the field holds afterwards, which may differ from `text`; for an editor it gives
  // `text` itself, without reading back.
  const fill = Effect.fnUntraced(function* (tab: TabId, input: string, text: string, before: BeforeWriting) {
    const ref = yield* frames.refOf(input)
    // Focusing comes before asking, since its answer is what tells whether the field is sensitive
    // and how it takes its value.
    const { sensitive, mode } = yield* whenActionable(frames.onRef(tab, { op: "focus", ref }, Focused))
    yield* before(sensitive)
    const refuse = (did: string, value: string, hint = "") => {
      const held = JSON.stringify(sensitive && value !== "" ? "••••" : value)
      return fail("Invalid", `${ref} did not ${did} ${JSON.stringify(text)}: it holds ${held}${hint}`)
    }
    const frame = yield* frames.frameOf(tab, ref)
    if (mode === "editor") {
      // The text that it replaces isn't the field's.
      const meant = { frame, document: frame.document() }
      yield* press(tab, SELECT_ALL, meant)
      // With everything selected, inserted text replaces the old. An empty text has nothing to
      // insert, so Delete clears the selection instead.
      yield* text === "" ? press(tab, "Delete", meant) : insertInto(tab, frame, text, sensitive, ref)
      return text
    }
    if (mode === "set") {
      const { value } = yield* frames.onRef(tab, { op: "setValue", ref, value: text }, Value)
      // Case is no difference: a color given as #FF0000 is held as #ff0000 and still counts as
      // taken.
      if (value.toLowerCase() === text.toLowerCase()) return value
      return yield* refuse("take", value, value === "" ? ` ${FORMATS}` : "")
    }
    yield* insertInto(tab, frame, text, sensitive, ref)
    const { value } = yield* frames.onRef(tab, { op: "readValue", ref }, Value)
    // Only emptiness is compared, so a page may format what it gets: "1234" held as "1,234"
    // passes, but held as "" fails.
    if ((text === "") !== (value === "")) return yield* refuse("keep", value)
    return value
  })

  const setBox = Effect.fnUntraced(function* (tab: TabId, ref: string, value: string, field: typeof Field.Type) {
    if (value !== "true" && value !== "false") {
      return yield* fail("Invalid", `${ref} is a ${field.kind}: its value is "true" or "false"`)
    }
    const wanted = value === "true"
    // A click toggles a checkbox, so one that is already as wanted must not get any.
    if (field.checked === wanted) return
    if (field.kind === "radio" && !wanted) {
      return yield* fail("Invalid", `${ref} is a radio: choose another one to clear it`)
    }
    yield* click(tab, ref, "left", 1)
    // Read anew, because the page may cancel a click or set the box back.
    const { checked } = yield* frames.onRef(tab, { op: "field", ref }, Field)
    if (checked !== wanted) return yield* fail("Invalid", `${ref} is still ${checked ? "checked" : "unchecked"}`)
  })

  // The first failure ends the loop, and fields written before it keep their new values. Each
  // field is looked up just before its turn, so it is seen as the earlier ones left it.
  const fillForm = Effect.fnUntraced(function* (tab: TabId, fields: ReadonlyArray<FormField>, before: BeforeField) {
    for (const { ref: input, value } of fields) {
      const ref = yield* frames.refOf(input)
      const field = yield* frames.onRef(tab, { op: "field", ref }, Field)
      // Asked here for every kind of field, which is why `fill` below gets a check that does
      // nothing.
      yield* before(ref, field.sensitive)
      if (field.kind === "checkbox" || field.kind === "radio") yield* setBox(tab, ref, value, field)
      else if (field.kind === "select") yield* selectOptions(tab, ref, [value])
      else yield* fill(tab, ref, value, () => Effect.void)
    }
  })

  /** Fails for everything else. */
  const fileInput = Effect.fnUntraced(function* (tab: TabId, input: string) {
    const ref = yield* frames.refOf(input)
    yield* frames.onRef(tab, { op: "fileInput", ref }, Ok)
    return ref
  })

  const upload = Effect.fnUntraced(function* (tab: TabId, input: string, files: ReadonlyArray<string>) {
    const ref = yield* fileInput(tab, input)
    const frame = yield* frames.frameOf(tab, ref)
    // Files don't go through `script`, which notes the other acts, so this one is noted here.
    yield* frames.noteAct(tab)
    const isGiven = yield* frames.inFrame(tab, frame, frame.giveFiles(lookupExpression("byRef", ref), files))
    if (!isGiven) return yield* staleRef(ref)
  })

  return { selectOptions, fill, fillForm, fileInput, upload }
}
