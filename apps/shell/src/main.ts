/*
 * Runs `start` and waits for it, so its failure fails this module too.
 */
import { start } from "./start.ts"

await start()
