import { spawnSync } from "node:child_process"

/** Whether the system has one for English: its guesses stand in a page's menu. */
export const hasChecker = spawnSync("hunspell", ["-a", "-d", "en_US"], { input: "" }).status === 0
