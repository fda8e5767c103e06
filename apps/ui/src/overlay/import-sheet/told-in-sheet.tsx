/*
 * Fills an import sheet with the heading, body and footer for the stage that the import is in, one
 * branch for each case of `ImportTold`. The frame around it is the caller's, as are both
 * callbacks. "Not Now", "Hide" and "Done" all call `close`; `stop` is reached only from the "Stop"
 * button while importing.
 */
import { ImportProgress, keychainNote, placeholderBars, problemList } from "./progress.tsx"
import { SheetFooter, SheetHeader } from "./sheet.tsx"
import type { ImportTold } from "./told.ts"

type ToldProps = {
  /** The sheet's. */
  readonly name: string
  readonly told: ImportTold
  readonly close: () => void
  readonly stop: () => void
}

export const ToldInSheet = ({ name, told, close, stop }: ToldProps) => {
  switch (told._tag) {
    case "Scanning":
      return (
        <>
          <SheetHeader name={name} title={told.title} detail={told.detail} />
          {placeholderBars(told)}
          <SheetFooter quiet={{ label: "Not Now", press: close }} />
        </>
      )
    case "Importing": {
      // The zeros serve the text below only. `ImportProgress` gets `told` itself, where missing
      // counts stay undefined and let it fall back to `part`; given zeros, it would announce 0 of
      // 0.
      const { detail, step, part, finished = 0, total = 0 } = told
      // Names the item being worked on, not those finished: 2 finished of 5 reads "3 of 5". The
      // cap keeps 5 of 5 from becoming "6 of 5", and without a total there is no count.
      const place = total > 0 ? ` ${Math.min(finished + 1, total)} of ${total}` : ""
      return (
        <>
          <SheetHeader name={name} title="Moving you in…" detail={detail} />
          <ImportProgress {...told} part={part} text={`${step}${place}`} />
          {told.opensKeychain ? keychainNote() : null}
          <SheetFooter
            note="Hide this if you like. The import keeps going."
            stop={{ label: "Stop", press: stop }}
            quiet={{ label: "Hide", press: close }}
          />
        </>
      )
    }
    case "Done":
      return (
        <>
          <SheetHeader name={name} title={told.title} done={told.brought} />
          <div class="import-summary">
            <p>{told.summary}</p>
            {told.skipped === null ? null : <p class="soft">{told.skipped}</p>}
            {problemList(told.problems)}
          </div>
          <SheetFooter primary={{ label: "Done", press: close }} />
        </>
      )
  }
}
