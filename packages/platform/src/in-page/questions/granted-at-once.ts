import type {} from "../driver/driver.ts"

declare const ORIGINS: ReadonlyArray<string>

// Runs after all our other scripts: a document may look before it can have heard from the main process.
const isOwn = [...location.ancestorOrigins].every((above) => above === origin)
if (isOwn && ORIGINS.includes(origin)) ferrune.receive("answer", { id: "notifications", answer: "granted" })
