import { start } from "../../apps/shell/src/start.ts"

await start(async () => (await import("./counting.ts")).countKeys)
