import { command } from "@ferrune/interface/runtime"
import { draftsOf } from "../drafts.ts"
import type { Place } from "../place.ts"
import { questionWith } from "./question.ts"

export type QuestionDraft = {
  readonly question: string
  readonly excerpt: string | null
  readonly picture: string | undefined
  /** What was there when a tool prepared this question: it comes back after it. */
  readonly earlier: QuestionDraft | undefined
}

export const questionDrafts = draftsOf<QuestionDraft>("Question")

export const textOf = ({ question, excerpt }: QuestionDraft) => questionWith(question, excerpt ?? "")

const ForgetAnswered = command("workspace/ForgetAnswered", {
  run: ({ place, text }: { readonly place: Pick<Place, "profile">; readonly text: string }) => {
    const draft = questionDrafts.find(place)
    // The user may have typed the next one meanwhile.
    if (draft !== undefined && textOf(draft) === text) questionDrafts.put(place, draft.earlier)
  },
})
export const forgetAnswered = ({ profile }: Place, text: string) => ForgetAnswered({ place: { profile }, text })
