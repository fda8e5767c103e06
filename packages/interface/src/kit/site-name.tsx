import type { BrowserState } from "@ferrune/protocol"
import { ownerDirection, ownerLabel } from "./labels.ts"

interface SiteNameProps {
  readonly url: string
  readonly soft: boolean
  readonly browser: BrowserState | null
}

/** Whose site an address leads to, whole or at least to its end. `soft` stands it behind a title. */
export const SiteName = ({ url, soft, browser }: SiteNameProps) => (
  <span class={soft ? "site-name soft" : "site-name"} dir={ownerDirection(url)}>
    <bdi dir="ltr">{ownerLabel(url, browser?.extensions)}</bdi>
  </span>
)
