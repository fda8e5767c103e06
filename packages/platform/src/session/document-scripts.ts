import { join } from "node:path"
import { documentScript } from "../document-script.ts"

const textOf = (name: string): Promise<string> =>
  documentScript(join(import.meta.dirname, "../in-page/questions", name))

/** These have pages ask us. A bundled application has all of them ready-made. */
export const MAIN_WORLD_SCRIPT = await textOf("main-world.ts")
export const OWN_WORLD_SCRIPT = await textOf("own-world.ts")
export const WORKER_SCRIPT = await textOf("worker.ts")
export const GRANTED_SCRIPT = await textOf("granted-at-once.ts")
