/*
 * Lets the client enter the browser for either picture request, then fails that request as not
 * available.
 */
import { fail } from "@ferrune/control"
import { Effect } from "effect"
import type { Handlers, Means } from "./handler.ts"

const NOT_YET = fail("NotAvailable", "This browser pictures tabs only as they are: use screenshot")

/** Requests for pictures on devices and for pictures to share. */
export const pictureHandlers = ({ road }: Means) =>
  ({
    // If `enterBrowser` fails, its own error reaches the client instead of `NOT_YET`.
    screenshot_devices: (_, client) => Effect.andThen(road.enterBrowser(client, "screenshot_devices"), NOT_YET),
    screenshot_styled: (_, client) => Effect.andThen(road.enterBrowser(client, "screenshot_styled"), NOT_YET),
  }) satisfies Partial<Handlers>
