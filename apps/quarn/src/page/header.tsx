/*
 * Puts the mark, the name and a subtitle on one line, followed by whatever the page passes in,
 * such as a pill.
 */
import { markIcon } from "@ferrune/interface/kit"
import type { ComponentChildren } from "preact"

type Props = { readonly subtitle: string; readonly children?: ComponentChildren }

/** What all three pages begin with. */
export const PageHeader = ({ subtitle, children }: Props) => (
  <header class="page-header">
    <p class="identity">
      {markIcon()}
      <b>
        Ferrune<span class="dot">.</span>
      </b>
      <span class="soft">{subtitle}</span>
    </p>
    {children}
  </header>
)
