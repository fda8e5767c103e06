import { type ControlError, fail, hostOf } from "@ferrune/control"
import { Effect } from "effect"

/** Whether the user lets agents read what this address shows. Nobody is asked about a frame that a page only holds. */
export type MayRead = (url: string, asks?: boolean) => Effect.Effect<boolean>

export const guardReading = (mayRead: MayRead, url: string): Effect.Effect<void, ControlError> =>
  Effect.flatMap(mayRead(url), (isAllowed) =>
    isAllowed ? Effect.void : Effect.fail(fail("Denied", `The user did not allow reading ${hostOf(url)}`)),
  )
