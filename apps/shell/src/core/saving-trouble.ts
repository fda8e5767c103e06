import { dirname } from "node:path"
import type { Cores } from "./cores.ts"
import type { Trouble } from "./storage/trouble.ts"

const textsOf = ({ file, isFull, isFailing }: Trouble) =>
  isFull
    ? {
        message: "Your disk is full",
        detail: isFailing
          ? "Ferrune no longer saves your tabs and settings. Free some space, or your latest changes will be lost."
          : "Ferrune can't go on saving your tabs and settings. Free some space, or your latest changes may be lost.",
      }
    : {
        message: "Ferrune can't save your tabs and settings",
        detail: `Nothing can be written in “${dirname(file)}”. Your latest changes may be lost when Ferrune closes.`,
      }

export const tellOfSavingTrouble = ({ storage, userData, runFork, window }: Cores): void =>
  storage.onTrouble(userData, (trouble) => void runFork(window.ask({ kind: "Warning", ...textsOf(trouble) })))
