/*
 * Starts the shell with the key-counting addition, imported once the callback runs.
 */
import { start } from "../../apps/shell/src/start.ts"

await start(async () => ({ addition: (await import("./counting.ts")).countKeys }))
