import type { Handlers } from "./handlers.ts"

const nothing = () => {}

/** For another page engine, imports, live folders, extensions, the command-line tool and updates, which are still to come. */
export const comingActions = {
  OpenInOtherEngine: nothing,
  ToggleSiteEngine: nothing,
  ImportArcThemes: nothing,
  InstallCommandLineTool: nothing,
  NewPullRequestsFolder: nothing,
  MakeDefaultBrowser: nothing,
  CheckForUpdates: nothing,
  RestartToUpdate: nothing,
  AddExtension: nothing,
} satisfies Partial<Handlers>
