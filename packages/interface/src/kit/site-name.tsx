import { hostLabel } from "./labels.ts"

/** Whose site an address leads to, whole or at least to its end. `soft` stands it behind a title. */
export const SiteName = ({ url, soft }: { readonly url: string; readonly soft: boolean }) => (
  <span class={soft ? "site-name soft" : "site-name"}>
    <bdi dir="ltr">{hostLabel(url)}</bdi>
  </span>
)
