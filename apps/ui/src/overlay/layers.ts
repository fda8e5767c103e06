import type { Layer } from "./layer/index.ts"
import { Toast } from "./toast/index.ts"

/** From bottom to top. */
export const layers: ReadonlyArray<Layer> = [Toast]
