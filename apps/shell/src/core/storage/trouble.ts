import { isFull } from "./disk.ts"

/** What is saved from now on may be lost. */
export interface Trouble {
  readonly file: string
  readonly isFull: boolean
}

/** Tells when saving begins to fail, and not again before every file could be saved. */
export const makeTroubleWatch = () => {
  const failing = new Set<string>()
  let current: Trouble | undefined
  let listener: ((trouble: Trouble) => void) | undefined

  return {
    begin: (file: string, cause: unknown) => {
      if (failing.size === 0) {
        current = { file, isFull: isFull(cause) }
        listener?.(current)
      }
      failing.add(file)
    },
    end: (file: string) => {
      failing.delete(file)
      if (failing.size === 0) current = undefined
    },
    /** Hears of a trouble that began before, too. */
    onTrouble: (listen: (trouble: Trouble) => void) => {
      listener = listen
      if (current) listen(current)
    },
  }
}
