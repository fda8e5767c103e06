import type { Frame } from "@ferrune/engine"
import { Effect } from "effect"
import type { SiteChanges } from "./site-changes.ts"

/** What a document has; the scripts are null until it has been parsed. */
interface Changed {
  css: string | null
  scripts: ReadonlyArray<string> | null
}

const asFunction = (js: string) => `(async function () {\n${js}\n})()`

const runScript = (frame: Frame, js: string) =>
  frame.run(`void ${asFunction(js)}.catch((error) => console.error("Vesk boost:", error))`).pipe(
    // It doesn't even compile.
    Effect.catch(({ cause }) => {
      const problem = cause instanceof Error ? cause.message : String(cause)
      return frame.run(`console.error(${JSON.stringify(`Vesk boost: ${problem}`)})`)
    }),
    Effect.ignore,
  )

/** Brings documents to what `changesOf` says of them, and keeps in mind what each one has. */
export const makeSiteDocuments = () => {
  const documents = new WeakMap<object, Changed>()

  const changedOf = (frame: Frame): Changed => {
    const known = documents.get(frame.document())
    if (known !== undefined) return known
    const fresh: Changed = { css: "", scripts: [] }
    documents.set(frame.document(), fresh)
    return fresh
  }

  const style = (frame: Frame, css: string) =>
    Effect.suspend(() => {
      const changed = changedOf(frame)
      if (changed.css === css) return Effect.void
      changed.css = css
      return Effect.catch(frame.style(css), () =>
        Effect.sync(() => {
          if (changed.css === css) changed.css = null
        }),
      )
    })

  return {
    /** For a document that has just come. Its scripts run once it has been parsed. */
    arrive: Effect.fnUntraced(function* (frame: Frame, changesOf: (frame: Frame) => SiteChanges) {
      const document = frame.document()
      const isThere = () => !frame.isDestroyed() && frame.document() === document
      const { css, scripts } = changesOf(frame)
      if (css === "" && scripts.length === 0) return
      const changed = changedOf(frame)
      changed.scripts = null
      yield* Effect.forkChild(style(frame, css))
      yield* frame.domReady
      if (!isThere()) return
      const parsed = changesOf(frame)
      yield* style(frame, parsed.css)
      changed.scripts = parsed.scripts
      for (const js of parsed.scripts) if (isThere()) yield* runScript(frame, js)
    }),

    /** For a document that is there already. Scripts can't be taken back: when one is outdated, only the next load helps. */
    update: (frame: Frame, { css, scripts }: SiteChanges) => {
      const changed = changedOf(frame)
      const ran = changed.scripts ?? scripts
      const isOutdated = !ran.every((js) => scripts.includes(js))
      const added = isOutdated ? [] : scripts.filter((js) => !ran.includes(js))
      if (added.length > 0) changed.scripts = scripts
      return {
        isOutdated,
        apply: Effect.andThen(
          style(frame, css),
          Effect.forEach(added, (js) => runScript(frame, js)),
        ),
      }
    },
  }
}
