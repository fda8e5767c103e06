/*
 * Runs one inspection on a page and turns what comes back into an outcome. Text is read by a
 * bundled script in an isolated world, then cut to size and, depending on the inspection, masked
 * or reduced to a digest; a capture becomes a data URL. A failure or a wait beyond the time limit
 * ends in the same fixed refusal, so callers need no error handling.
 */
import { createHash } from "node:crypto"
import type { CaptureFailed, Page, ScriptFailed } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import { Effect } from "effect"
import { cutBetweenWords } from "../../../process/cut-between-words.ts"
import { done, type Outcome, orElseTell, refused } from "../outcome.ts"
import { INSPECTION_SCRIPT } from "./document-scripts.ts"
import { masked } from "./masked.ts"

export type Inspection = "Capture" | "Inspect" | "Reader" | "Watch" | "Extract"

/** The page's own scripts neither see nor change what runs there. */
const WORLD = 1042
const PATIENCE = "8 seconds"
const MOST_PICTURE_BYTES = 16_000_000
const LONGEST_ARTICLE = 80_000
const LONGEST_READ = 2600
const LONGEST_EXTRACT = 3200
/**
 * Invisible Unicode controls that embed, override or isolate text direction, and so change the
 * order in which text is displayed.
 */
const TURNS_DIRECTION = /[\u202a-\u202e\u2066-\u2069]/g

const ARTICLE = callOf(INSPECTION_SCRIPT, "visibleText", LONGEST_ARTICLE, "\n", false)
// What is read beyond the cut tells whether the last word is whole.
const EXTRACT = callOf(INSPECTION_SCRIPT, "visibleText", LONGEST_EXTRACT, " ", true)

/**
 * The script's result is untyped: anything but a string counts as no text, and so does a string of
 * mere white space. Other text keeps its outer spaces.
 */
const textFrom = (page: Page, script: string) =>
  Effect.map(page.runIsolated(WORLD, script, 0), (text) => (typeof text === "string" ? text.trim() && text : ""))

const picture = (page: Page) =>
  Effect.map(page.capture, (png) => {
    // Base64 adds a third, so the largest picture allowed makes about 21.3 million characters.
    if (png === undefined || png.length === 0 || png.length > MOST_PICTURE_BYTES) {
      return refused("Capture indisponible ou trop grande.")
    }
    return done("Capture locale", `data:image/png;base64,${Buffer.from(png).toString("base64")}`)
  })

/**
 * Empty text is refused before `show` runs, so a blank page yields no digest.
 */
const article = (page: Page, show: (text: string) => string) =>
  Effect.map(textFrom(page, ARTICLE), (text) =>
    text === "" ? refused("Aucun texte lisible.") : done("", show(text.slice(0, LONGEST_ARTICLE))),
  )

/**
 * Direction controls go before `show`, so that none can split a pattern that `masked` looks for.
 */
const snippet = (page: Page, script: string, show: (text: string) => Outcome) =>
  Effect.map(textFrom(page, script), (text) =>
    text === "" ? refused("Aucun texte visible exploitable.") : show(text.replaceAll(TURNS_DIRECTION, "")),
  )

const digest = (text: string) => createHash("sha256").update(text).digest("hex")

const lookAt = (page: Page, inspection: Inspection): Effect.Effect<Outcome, CaptureFailed | ScriptFailed> => {
  // A followed page may have been out of view for long.
  if (page.freezing?.isFrozen()) page.freezing.resume()
  switch (inspection) {
    case "Capture":
      return picture(page)
    case "Reader":
      return article(page, (text) => text)
    case "Watch":
      return article(page, digest)
    case "Inspect":
      return snippet(page, callOf(INSPECTION_SCRIPT, "checklist"), (text) => done(text.slice(0, LONGEST_EXTRACT)))
    // Masking can lengthen text: a six-character e-mail address becomes the eight characters of
    // "[e-mail]". Hence the second limit after it.
    case "Extract":
      return snippet(page, EXTRACT, (text) =>
        done(
          "Vérifiez cet extrait avant envoi.",
          masked(cutBetweenWords(text, LONGEST_READ)).slice(0, LONGEST_EXTRACT),
        ),
      )
  }
}

/** Reads a page for the assistant, within limits of time and size. */
export const inspect = (page: Page, inspection: Inspection): Effect.Effect<Outcome> =>
  lookAt(page, inspection).pipe(Effect.timeout(PATIENCE), orElseTell("Impossible de lire cet onglet."))
