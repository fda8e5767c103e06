/*
 * Passes a page's key requests to the main process through the port, and its callback's answer
 * back.
 */
import type { PagePort } from "@ferrune/platform/shared/page-port.ts"
import { SUBJECT } from "../shared/subject.ts"
import { serveKeys } from "./serve-keys.ts"

export const usePort = ({ ask, replace }: PagePort): void =>
  serveKeys((request) => new Promise((answer) => ask("own", { subject: SUBJECT, request }, answer)), replace)
