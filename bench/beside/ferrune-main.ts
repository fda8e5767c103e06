import { start } from "../../apps/shell/src/start.ts"

await start(async () => ({ addition: (await import("./orders.ts")).takeOrders }))
