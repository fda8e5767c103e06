import type { PageQuestions } from "./page-questions.ts"

/** What our functions in a page's own world work with. Nothing in it can be changed by the page. */
export interface PagePort {
  /** Asks the main process; the answer's function runs without anything of the page in between. */
  readonly ask: <Subject extends keyof PageQuestions>(
    subject: Subject,
    details: PageQuestions[Subject],
    then: (answer: string) => void,
  ) => void
  /** Hears what the main process tells unasked. */
  readonly hear: (subject: string, then: (news: string) => void) => void
  readonly replace: Replacements["replace"]
  readonly apply: typeof Reflect.apply
  readonly refusal: () => DOMException
}

export type Native = (...args: ReadonlyArray<unknown>) => unknown

/** `target` is the class that `new` was used on. */
export type Run = (native: Native, self: unknown, args: ReadonlyArray<unknown>, target: Native | undefined) => unknown

export type Part = "value" | "get" | "set"

export interface Replacements {
  /** Replaces a method, an accessor or a class. Of several replacements the later one gets the earlier as `native`. */
  readonly replace: (holder: object, name: string, run: Run, part?: Part) => void
  /** Puts them all in place. */
  readonly install: () => void
}
