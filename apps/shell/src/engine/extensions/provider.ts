import type { ExtensionProvider } from "@ferrune/engine"

const PASSWORD_MANAGER = "aeblfdkhhhdcdjpifhhbdiojplfjncoa"

/** The extensions that mods of the provider kind install and open. */
export const extensionProvider = (name: string): ExtensionProvider | undefined =>
  name === "1password"
    ? {
        id: PASSWORD_MANAGER,
        setupPage: `chrome-extension://${PASSWORD_MANAGER}/app/app.html#/page/welcome`,
        helpUrl: process.env.FERRUNE_PASSWORD_HELP || "https://support.1password.com/additional-browsers/",
      }
    : undefined
