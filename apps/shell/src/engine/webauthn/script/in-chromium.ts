import type { PagePort } from "@ferrune/platform"
import { serveKeys } from "./serve-keys.ts"

/** The first word of what a page asks the main process about its keys. */
export const SUBJECT = "securityKey"

export const usePort = ({ ask, replace }: PagePort): void =>
  serveKeys((request) => new Promise((answer) => ask(`${SUBJECT} ${request}`, answer)), replace)
