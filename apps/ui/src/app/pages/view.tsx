import type { RegionProps } from "../rules.ts"

/** The pages and whatever lies beside them or in their place. */
export const ContentArea = ({ model }: RegionProps) => (model.browser === null ? null : <main class="panes" />)
