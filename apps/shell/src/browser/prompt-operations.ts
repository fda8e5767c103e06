import { makeCertificateTrust } from "./certificate-trust.ts"
import { makeChoosers } from "./choosers.ts"
import type { BrowserContext } from "./context.ts"
import type { PromptOperations } from "./operations.ts"
import { makePermissionPrompts } from "./permission-prompts.ts"

/** Everything that pages ask of the user. */
export const makePromptOperations = (browser: BrowserContext): PromptOperations => ({
  ...makePermissionPrompts(browser),
  ...makeCertificateTrust(browser),
  ...makeChoosers(browser),
})
