import type { UiHost } from "@ferrune/engine"
import { Effect } from "effect"
import type { Feature } from "../feature.ts"
import { type QuarnFiles, quarnDocument } from "./quarn-document.ts"

const SCHEME = "ferrune-quarn"

/** The three business pages that need no network. */
export const makeOfflinePages = ({ serveUi }: Pick<UiHost["Service"], "serveUi">, files: QuarnFiles): Feature => {
  const answer = quarnDocument(files)
  serveUi(SCHEME, (request) => Effect.promise(() => answer(request)))
  return {}
}
