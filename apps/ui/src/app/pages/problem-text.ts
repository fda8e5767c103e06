/*
 * Turns a page's problem into the words on its card. A crash has one fixed text; a failed load is
 * first tested against the range of certificate errors, then looked up by its exact code, and
 * otherwise gets a general text.
 */
import type { PageProblem } from "@ferrune/protocol"

type Explanation = readonly [title: string, detail: string]

/**
 * Shared by two codes in the table below, so a change of wording reaches both.
 */
const TOO_LONG: Explanation = ["This site took too long to respond", "It may be busy or down. Try again soon."]
const NOT_PRIVATE: Explanation = [
  "This site’s connection isn’t private",
  "Its certificate isn’t trusted, so the page wasn’t loaded.",
]
const UNKNOWN: Explanation = ["This page couldn’t load", "Something went wrong reaching it. Try again."]

/** By the page engine's error code. */
const EXPLANATIONS: ReadonlyMap<number, Explanation> = new Map([
  [-105, ["This site can’t be found", "Check the address for a typo, then try again."]],
  [-106, ["You’re offline", "Check your connection to the internet, then try again."]],
  [-102, ["This site refused to connect", "It may be down, or not take visitors here."]],
  [-118, TOO_LONG],
  [-7, TOO_LONG],
  [-101, ["The connection was reset", "Something cut it off. Try again."]],
  [-100, ["The connection was closed", "The site hung up before it answered. Try again."]],
  [-20, ["This page is blocked", "An extension keeps it from loading. Turn that off to see the page."]],
  [-21, ["Your network changed", "Try again now that you’re connected."]],
  [-109, ["This address can’t be reached", "Check the address, then try again."]],
  [-6, ["This file can’t be found", "It may have been moved or deleted."]],
  [-400, ["This page came of a form", "To see it again, the form would have to be sent once more."]],
])

/**
 * Codes are negative, so the range runs downwards: -200 counts, -299 counts, -300 doesn't.
 */
const isCertificateError = (code: number): boolean => code <= -200 && code > -300

type ProblemText = {
  readonly title: string
  readonly detail: string
  /**
   * Null only for a crash; a failed load has at least its number.
   */
  readonly code: string | null
  readonly action: string
}

export const pageProblemText = (problem: PageProblem): ProblemText => {
  if (problem._tag === "Crashed") {
    const detail = "Something went wrong while showing it. Reload it to try again."
    return { title: "This page crashed", detail, code: null, action: "Reload" }
  }
  const { code, description } = problem
  // The range is tested before the table, so an entry for a code such as -201 in `EXPLANATIONS`
  // would never be read.
  const [title, detail] = isCertificateError(code) ? NOT_PRIVATE : (EXPLANATIONS.get(code) ?? UNKNOWN)
  // `||` rather than `??`, so that an empty description also gives way to the number: -105 without
  // a description shows as "-105".
  return { title, detail, code: description || String(code), action: "Try Again" }
}
