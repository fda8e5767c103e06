import { AS_VALUE, type FrameWorld, resultOf, runOn } from "../frames/frame-worlds.ts"
import type { NativePage } from "../page.ts"

const uniqueIds = new WeakMap<FrameWorld, Promise<string | undefined>>()

/**
 * Chromium tells it only to those who hear everything from the page's console too, which a page can notice. So that lasts a
 * moment, and is left to scripts that can't do without.
 */
const findUniqueId = async ({ pages, frame: shown }: NativePage, world: FrameWorld): Promise<string | undefined> => {
  const target = shown?.tree.all.find(({ session, isRoot }) => isRoot && session === world.session)
  if (target === undefined) return undefined
  const listener = await pages.devtools.attach(target.id)
  try {
    let found: string | undefined
    listener.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.id === world.contextId) found = context.uniqueId
    })
    await listener.send("Runtime.enable", {}, { timeout: 0 })
    // In the frame's next process another world may have that number. There this fails.
    await runOn(world, "", AS_VALUE, 0)
    return found
  } finally {
    void listener.detach()
  }
}

/** Gives the last value of a script, which shares its names with the others in that world. No other document gets to see it. */
export const runScript = async (page: NativePage, world: FrameWorld, script: string): Promise<unknown> => {
  const id = uniqueIds.get(world) ?? findUniqueId(page, world)
  uniqueIds.set(world, id)
  const uniqueContextId = await id
  if (uniqueContextId === undefined) return undefined
  const params = { expression: script, uniqueContextId, ...AS_VALUE }
  return resultOf(await world.session.send("Runtime.evaluate", params, { timeout: 0 })).value
}
