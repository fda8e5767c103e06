import type { Stretch } from "../../shared/found-text.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import { driverWorld, runOn } from "../frames/frame-worlds.ts"

const objectGroup = "text-marks"
const timeout = 2_000

const marksIn = async (frame: PageFrame) => {
  const world = await driverWorld(frame, timeout)
  const { session } = world
  const { result } = await runOn(world, "return ferrune.marks?.stretches() ?? []", { objectGroup }, timeout)
  if (result.subtype !== "array" || result.objectId === undefined) return []
  const members = await session.send(
    "Runtime.getProperties",
    { objectId: result.objectId, ownProperties: true },
    { timeout },
  )
  const values = new Map(members.result.map(({ name, value }) => [name, value]))
  const stretches = JSON.parse(values.get("0")?.value ?? "[]") as ReadonlyArray<Stretch>
  return stretches.map(({ start, end, isShown }, index) => ({
    objectId: values.get(`${index + 1}`)?.objectId,
    type: isShown ? "grammar" : "spelling",
    start,
    end,
  }))
}

/**
 * Paints what a search found as Chromium paints mistakes of spelling, which no script can read. Highlights would tell the
 * page what its user looks for.
 */
export const paintMarks = async (frames: ReadonlyArray<PageFrame>): Promise<void> => {
  const painted = [...Map.groupBy(frames, ({ session }) => session)].map(async ([session, own]) => {
    const marks = await Promise.all(own.map(async (frame) => (await unlessGone(marksIn(frame))) ?? []))
    // A text that has changed meanwhile refuses its mark.
    await Promise.allSettled([
      session.send("DOM.clearTextMarkers", {}, { timeout }),
      ...marks.flat().map((mark) => session.send("DOM.setTextMarker", mark, { timeout })),
      session.send("Runtime.releaseObjectGroup", { objectGroup }, { timeout }),
    ])
  })
  await Promise.all(painted)
}
