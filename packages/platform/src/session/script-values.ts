import { randomBytes, randomUUID } from "node:crypto"

/** Like that of an extension, and new at every start, so that no page knows this browser by it. */
const nobodysId = (): string => [...randomBytes(32)].map((byte) => "abcdefghijklmnop"[byte % 16]).join("")

/**
 * Ends each script of ours in a page's own world. Code of the page that one of them calls finds it in its stack, where a
 * script without an address is the mark of a driven browser. Reporters of errors and debuggers pass over an extension's.
 */
export const NAMING = `\n//# sourceURL=chrome-extension://${nobodysId()}/page.js`

/** The broadcasts of a site's documents and workers about notifications. */
export const CHANNEL = randomUUID()
