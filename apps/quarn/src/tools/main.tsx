/*
 * Mounts a page with four calculators and a row of buttons that choose the visible one. The state
 * is just the chosen title: a click sends it, update stores it, and the main elements with another
 * title are hidden. All four are rendered from the start, so switching only changes which one
 * shows.
 */
import { component } from "@ferrune/interface/runtime"
import { type ComponentType, render } from "preact"
import { PageHeader } from "../page/header.tsx"
import { openPage } from "../page/host.ts"
import { MarginCalculator } from "./margin-view.tsx"
import { ReturnCalculator } from "./return-view.tsx"
import { UnitConverter } from "./units-view.tsx"
import { VatCalculator } from "./vat-view.tsx"

/**
 * A title is button text, key and state value at once, so no two may be equal.
 */
const TOOLS: ReadonlyArray<{ readonly title: string; readonly Tool: ComponentType }> = [
  { title: "TVA", Tool: VatCalculator },
  { title: "Marge", Tool: MarginCalculator },
  { title: "ROI", Tool: ReturnCalculator },
  { title: "Unités", Tool: UnitConverter },
]

type Message = { readonly _tag: "ChoseTool"; readonly title: string }

const Tools = component<{}, { readonly title: string }, Message>({
  name: "Tools",
  // Must equal a title in TOOLS; otherwise every calculator is hidden and no button is pressed.
  init: () => [{ title: "TVA" }],
  update: (_, { title }) => [{ title }],
  view: (shown, send) => (
    <>
      <PageHeader subtitle="Outils">
        <nav class="segmented">
          {TOOLS.map(({ title }) => (
            <button
              key={title}
              type="button"
              aria-pressed={title === shown.title}
              onClick={() => send({ _tag: "ChoseTool", title })}
            >
              {title}
            </button>
          ))}
        </nav>
      </PageHeader>
      {/* Each stays, and with it what was typed. */}
      {TOOLS.map(({ title, Tool }) => (
        <main key={title} hidden={title !== shown.title}>
          <Tool />
        </main>
      ))}
    </>
  ),
})

render(<Tools />, openPage())
