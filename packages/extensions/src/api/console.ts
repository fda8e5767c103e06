/*
 * Stores console messages that arrive in batches, under the id of the calling extension; the
 * context is sent once and copied to every entry of the batch.
 */
import type { ExtensionLog } from "@ferrune/engine"
import type { ExtensionLogs } from "../extension/extension-logs.ts"
import type { Logged } from "../shared/sent.ts"
import type { ApiFunctions } from "./api.ts"

export const consoleApi = (logs: ExtensionLogs): ApiFunctions => ({
  "console.log": ({ extension }, context: ExtensionLog["context"], logged: ReadonlyArray<Logged>) => {
    for (const [level, message, source, line] of logged)
      logs.add(extension.id, { level: level as ExtensionLog["level"], message, context, source, line })
  },
})
