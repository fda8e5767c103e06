import type { ExtensionProvider } from "@ferrune/engine"

const PASSWORD_MANAGER = "aeblfdkhhhdcdjpifhhbdiojplfjncoa"

/**
 * The extensions that mods of the provider kind install and open. In most profiles an extension's own pages have another
 * address than its id says.
 */
export const extensionProvider = (
  name: string,
  originOf: (id: string) => string | undefined,
): ExtensionProvider | undefined =>
  name === "1password"
    ? {
        id: PASSWORD_MANAGER,
        setupPage: `${originOf(PASSWORD_MANAGER) ?? `chrome-extension://${PASSWORD_MANAGER}`}/app/app.html#/page/welcome`,
        helpUrl: process.env.FERRUNE_PASSWORD_HELP || "https://support.1password.com/additional-browsers/",
      }
    : undefined
