/*
 * Draws the pieces that tell how an import is going: placeholder bars, a progress bar, the list of
 * what failed and a note about the Keychain. They are plain functions of their arguments, and
 * whoever shows the import decides which of them belong to its current stage.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import type { ImportTold } from "./told.ts"

/** Bars that stand where the findings will. */
export const placeholderBars = ({ bars, tall = false }: Extract<ImportTold, { _tag: "Scanning" }>) => (
  <div class={tall ? "import-bars tall" : "import-bars"} aria-hidden="true">
    {Array.from({ length: bars }, (_, bar) => (
      <span key={bar} />
    ))}
  </div>
)

type ProgressProps = {
  /**
   * A fraction from 0 to 1. It sets the bar's `--part` even when counts are given.
   */
  readonly part: number
  readonly text?: string
  readonly finished?: number
  readonly total?: number
}

/**
 * Pass `finished` and `total` together or not at all. A `part` of 0.426 alone is announced as 43
 * of 100, and 3 finished of 8 as 3 of 8; `finished` without `total` would be measured against 100.
 */
export const ImportProgress = ({ part, text, finished, total }: ProgressProps) => (
  <>
    <div
      class="import-progress"
      role="progressbar"
      aria-label="Import progress"
      aria-valuemin={0}
      aria-valuemax={total ?? 100}
      aria-valuenow={finished ?? Math.round(part * 100)}
      style={{ "--part": String(part) }}
    />
    {text === undefined ? null : (
      <p class="soft" aria-live="polite">
        {text}
      </p>
    )}
  </>
)

/**
 * An empty list draws nothing, not even the heading. Each text serves as its own key, so the texts
 * in one list need to differ.
 */
export const problemList = (problems: ReadonlyArray<string>) =>
  problems.length === 0 ? null : (
    <section class="import-problems">
      <h3>{problems.length === 1 ? "One thing didn’t make it" : "A few things didn’t make it"}</h3>
      <ul>
        {problems.map((problem) => (
          <li key={problem}>{problem}</li>
        ))}
      </ul>
    </section>
  )

/** The system asks for a password by a name that means nothing to most people. */
export const keychainNote = () => (
  <p class="import-lock soft">
    {glyphIcon("lock")}
    <span>
      macOS may ask to let Ferrune use <b>“Arc Safe Storage”</b> from your Keychain. It’s fine to allow it: that is the
      key to Arc’s sign-ins, and they stay on this Mac.
    </span>
  </p>
)
