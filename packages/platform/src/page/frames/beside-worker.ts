import { randomUUID } from "node:crypto"
import type { DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { NativePage } from "../page.ts"

const PROBE_MS = 1_000
const PROBED = "https://partition.invalid/"

/** Those of the pages that share the worker's partition. Nothing tells it, but they see a cookie that is set through the worker. */
export const besideWorker = async (
  worker: DevToolsSession,
  pages: ReadonlyArray<NativePage>,
): Promise<ReadonlyArray<NativePage>> => {
  if (pages.length === 0) return []
  const cookie = { name: randomUUID(), url: PROBED }
  await unlessGone(worker.send("Network.setCookie", { ...cookie, value: "1" }))
  const jars = await Promise.all(
    pages.map(
      ({ frame }) =>
        frame && unlessGone(frame.session.send("Network.getCookies", { urls: [PROBED] }, { timeout: PROBE_MS })),
    ),
  )
  await unlessGone(worker.send("Network.deleteCookies", cookie))
  return pages.filter((_, at) => jars[at]?.cookies.some(({ name }) => name === cookie.name))
}
