import { type Emit, subscription } from "@ferrune/interface/runtime"
import { askAssistant } from "./assistant-client.ts"
import type { Place } from "./place.ts"

type Where = Pick<Place, "profile" | "scope" | "tab">

type Answer = "lifted" | "refused"

const Editing = subscription("workspace/Editing", (place: Where, emit: Emit<Answer>) => {
  void askAssistant({ place, request: { op: "Edit" } }).then(({ ok }) => emit(ok ? "lifted" : "refused"))
  return () => void askAssistant({ place, request: { op: "Restore" } })
})

/** Lifts the window's document above the page for as long as it runs; tells when it is there, or can't be. */
export const editing = <Message>({ profile, scope, tab }: Place, message: (answer: Answer) => Message | undefined) =>
  Editing({ profile, scope, tab }, message)
