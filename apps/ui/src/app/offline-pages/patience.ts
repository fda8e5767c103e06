import { type Emit, subscription } from "@ferrune/interface/runtime"
import type { OpenPage } from "./model.ts"

const PATIENCE_MILLIS = 8000

/** Each load has its own, so that an older one never speaks of a newer. */
const Patience = subscription("offline-pages/Patience", (_: { readonly load: number }, emit: Emit<undefined>) => {
  const timer = setTimeout(emit, PATIENCE_MILLIS, undefined)
  return () => clearTimeout(timer)
})

/** Tells when a page that opens takes too long. */
export const waitingFor = (page: OpenPage | null) =>
  page?.status === "Opening" ? [Patience({ load: page.load }, () => ({ _tag: "WaitedInVain" }) as const)] : []
