import type { Launcher } from "./desktop-entry.ts"

const BUNDLE_ID = "ferrune.browser.links"
const REGISTER =
  "/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister"

const quoted = (text: string): string => `'${text.replaceAll("'", "'\\''")}'`
const literal = (text: string): string => `"${text.replace(/[\\"]/g, "\\$&")}"`

/** What the application does: it starts the browser again, which hands the link over to the one that runs. */
export const linkScript = ({ command, environment }: Launcher): string => {
  const settings = Object.entries(environment).map(([name, value]) => `${name}=${value}`)
  const start = ["env", ...settings, ...command].map(quoted).join(" ")
  const open = (link: string) => `do shell script ${literal(`${start} `)} & ${link} & " > /dev/null 2>&1 &"`
  return `on run\n${open('""')}\nend run\non open location address\n${open("quoted form of address")}\nend open location`
}

const CHOOSE = `function run([id]) {
  ObjC.import("CoreServices")
  for (const scheme of ["http", "https"]) $.LSSetDefaultHandlerForURLScheme($(scheme), $(id))
}`

const ASK = `ObjC.import("AppKit")
$.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL($.NSURL.URLWithString("https://example.com/")).path.js`

const LINKS = JSON.stringify([{ CFBundleURLName: "Web site", CFBundleURLSchemes: ["http", "https"] }])

type Call = readonly [command: string, ...args: ReadonlyArray<string>]

/** Makes the application that macOS can choose for links, and asks the user to choose it. */
export const stepsToDefault = (path: string, launcher: Launcher): ReadonlyArray<Call> => {
  const set = (key: string, kind: string, value: string): Call => [
    "plutil",
    "-replace",
    key,
    kind,
    value,
    `${path}/Contents/Info.plist`,
  ]
  return [
    ["osacompile", "-o", path, "-e", linkScript(launcher)],
    set("CFBundleIdentifier", "-string", BUNDLE_ID),
    set("CFBundleURLTypes", "-json", LINKS),
    // It has no window, and needs no place in the dock.
    set("LSUIElement", "-bool", "YES"),
    ["codesign", "--force", "--sign", "-", path],
    [REGISTER, "-f", path],
    ["osascript", "-l", "JavaScript", "-e", CHOOSE, BUNDLE_ID],
  ]
}

/** Answers with the path of the application that links go to. */
export const WHO_OPENS_LINKS: Call = ["osascript", "-l", "JavaScript", "-e", ASK]
