/*
 * Tells whether this process may write to a folder; any error, such as a missing folder, means no.
 */
import { accessSync, constants } from "node:fs"

export const isWritable = (folder: string): boolean => {
  try {
    accessSync(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}
