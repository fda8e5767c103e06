import type { StageModel } from "@ferrune/shots"
import type { Group } from "three"
import { laptopModel } from "./laptop.ts"
import type { Look } from "./look.ts"
import { sheetModel, slabModel } from "./slab.ts"

/** A body in space, its front at z 0 around the origin. */
export const buildModel = (model: StageModel, look: Look): Group => {
  switch (model.kind) {
    case "sheet":
      return sheetModel(model, look)
    case "slab":
      return slabModel(model, look)
    case "laptop":
      return laptopModel(model, look)
  }
}
