import type { Protocol } from "devtools-protocol"
import { POLICY } from "../../shared/open-policy.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { ControlledFrame } from "../frames/controlled-frame.ts"
import type { NativePage } from "../page.ts"

const opened = new WeakSet<ControlledFrame>()

/**
 * Where extensions add something to a document, its policy has to let that pass. Chromium reads changed headers anew only when
 * the page's window changed them. So that begins with the first such document, and no page waits for it before.
 */
export const openPolicyOf = async (
  { request, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent,
  page: NativePage,
): Promise<void> => {
  const { partition, pages } = page
  const binds = ({ name, value }: Protocol.Fetch.HeaderEntry) =>
    name.toLowerCase() === POLICY && /-src|trusted-types/i.test(value)
  if (!responseHeaders.some(binds) || !pages.rules.isVisited(partition, request.url)) return
  const frame = await unlessGone(page.opened())
  if (frame === undefined || opened.has(frame)) return
  opened.add(frame)
  await unlessGone(frame.call("openPolicies", { partition }))
}
