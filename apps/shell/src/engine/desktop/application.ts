/*
 * Makes the application object under a name chosen by the command line, and holds back launches
 * until someone listens. The name is also the folder name, so each variant has a folder of its
 * own.
 */
import { join } from "node:path"
import { Application, type Launch } from "@ferrune/platform/startup"
import manifest from "../../../package.json" with { type: "json" }

/** How desktops know the browser: by its entry in their menu. */
export const DESKTOP_ENTRY = "vesk.desktop"

const PREVIEW = "--class=ferrune-browser-preview"
const BETA = ["--class=ferrune-browser-beta", "--class=ferrune-browser-user-beta"]

export const applicationName = (args: ReadonlyArray<string>): string => {
  // The preview argument wins when a beta one is given too.
  if (args.includes(PREVIEW)) return "Ferrune Browser Preview"
  return BETA.some((beta) => args.includes(beta)) ? "Ferrune Browser Beta" : "Ferrune Browser"
}

export const makeApplication = (): Application => {
  const name = applicationName(process.argv)
  const application = new Application({ name, version: manifest.version, folderName: name })
  const folder = process.env.VESK_PROFILE_DIR
  // An empty variable counts as unset and leaves the paths alone.
  if (folder) {
    application.setPath("userData", folder)
    application.setPath("logs", join(folder, "logs"))
  }
  return application
}

type Listener = (launch: Launch) => void

/** Keeps later starts until there is a listener. */
export const keepLaunches = (application: Application): ((listener: Listener) => void) => {
  const waiting: Array<Launch> = []
  let hear: Listener = (launch) => void waiting.push(launch)
  application.on("launched", (launch) => hear(launch))
  return (listener) => {
    // The listener takes over before the waiting launches are handed on in order, so one that
    // arrives meanwhile isn't left in the emptied list.
    hear = listener
    waiting.splice(0).forEach(listener)
  }
}
