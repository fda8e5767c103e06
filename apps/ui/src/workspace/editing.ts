import { type Emit, subscription } from "@ferrune/interface/runtime"
import { askAssistant } from "./assistant-client.ts"
import type { Place } from "./place.ts"

type Where = Pick<Place, "profile" | "scope" | "tab">

const Editing = subscription("workspace/Editing", (place: Where, emit: Emit<"refused">) => {
  void askAssistant({ place, request: { op: "Edit" } }).then(({ ok }) => ok || emit("refused"))
  return () => void askAssistant({ place, request: { op: "Restore" } })
})

/** Lifts the window's document above the page for as long as it runs; tells when that can't be. */
export const editing = <Message>({ profile, scope, tab }: Place, refused: Message) =>
  Editing({ profile, scope, tab }, () => refused)
