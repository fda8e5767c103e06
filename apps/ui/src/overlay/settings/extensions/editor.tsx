/*
 * Lets the user write or paste a mod manifest, judges the text on each render and shows either the
 * problem or a summary of what the mod may do. The draft lives in the page state, so typing sends
 * it out and it comes back as a prop. Saving is possible only without a problem, and the button
 * names a replacement when the id is already installed.
 */
import { Button, TextArea } from "@ferrune/interface/kit"
import type { ModManifest, ModView } from "@ferrune/protocol"
import { modAccessSummary } from "./access-summary.ts"
import type { PageProps } from "./pieces.tsx"
import { judgeManifest } from "./update.ts"

/**
 * Only a mod that declares profile state has saved data to speak of; for others, and for a new
 * mod, there is no warning. The sentence then depends on whether the next manifest declares that
 * state too.
 */
const warningFor = (installed: ModView | undefined, next: ModManifest): string | null => {
  if (installed?.manifest.ui?.state !== "profile") return null
  return next.ui?.state === "profile"
    ? "The replacement can read this mod’s saved data."
    : "Replacing this mod will clear its saved data."
}

/** A manifest as text. Nothing of it runs before it is right and the user has added it. */
export const ManifestEditor = ({ pages: { draft }, shown, send }: PageProps) => {
  const text = draft ?? ""
  const { manifest, problem } = judgeManifest(text)
  // With no manifest the id compared is undefined, which matches no mod, so the button falls back
  // to "Add mod".
  const installed = shown.mods.find((mod) => mod.manifest.id === manifest?.id)
  const warning = problem === null && manifest !== null ? warningFor(installed, manifest) : null
  return (
    <div class="mod-editor">
      <h3>Manifest JSON</h3>
      <TextArea
        label="Vesk mod manifest"
        placeholder="Paste a Vesk mod manifest from your agent or write your own"
        rows={16}
        value={text}
        typed={(value) => send({ _tag: "EditedManifest", value })}
      />
      {text === "" ? null : (
        <output class={problem === null ? "soft" : "refusal"}>
          {problem ?? (manifest && modAccessSummary(manifest))}
        </output>
      )}
      {warning === null ? null : <p class="soft">{warning}</p>}
      <div class="control">
        <Button class="quiet" onClick={() => send({ _tag: "EditedManifest", value: null })}>
          Cancel
        </Button>
        <Button primary disabled={problem !== null} onClick={() => send({ _tag: "ClickedSaveManifest" })}>
          {installed === undefined ? "Add mod" : `Replace ${installed.manifest.id}`}
        </Button>
      </div>
    </div>
  )
}
