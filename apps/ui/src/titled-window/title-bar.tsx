/*
 * Shows a window's title and, unless the system provides window buttons, draws its own and passes
 * their presses on as orders.
 */
import { CaptionButtons, systemWindowButtons } from "@ferrune/interface/kit"
import type { BrowserState } from "@ferrune/protocol"
import { order } from "../bridge/index.ts"

type Props = { readonly browser: BrowserState | null; readonly title: string }

/** The title, and the window's buttons where the system draws none. */
export const TitleBar = ({ browser, title }: Props) => {
  // Decides both the class and the buttons, so the two cannot disagree.
  const mac = systemWindowButtons(browser)
  return (
    <header class={mac ? "mod-titlebar title-row" : "mod-titlebar title-row windows-caption"}>
      <span class="label">{title}</span>
      {mac ? null : <CaptionButtons press={(button) => order({ _tag: "PressWindowButton", button })} />}
    </header>
  )
}
