import { hostLabel, ownerDirection } from "./labels.ts"

interface SiteNameProps {
  readonly url: string
  readonly soft: boolean
}

/** Whose site an address leads to, whole or at least to its end. `soft` stands it behind a title. */
export const SiteName = ({ url, soft }: SiteNameProps) => (
  <span class={soft ? "site-name soft" : "site-name"} dir={ownerDirection(url)}>
    <bdi dir="ltr">{hostLabel(url)}</bdi>
  </span>
)
