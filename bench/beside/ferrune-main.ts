import { start } from "../../apps/shell/src/start.ts"

await start(async () => (await import("./orders.ts")).takeOrders)
