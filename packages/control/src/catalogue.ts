/*
 * Describes every request as a tool for agents: how it affects things, whether repeating it
 * matters, whether it touches the web, and the words that explain it. Four presets cover effect
 * and repeatability, and each entry spreads one of them and adds the rest. The lists at the end
 * say which requests a script may not make and give a short form of a result. All of it is plain
 * data keyed by request name, so whatever runs the requests has to be kept in step with it by
 * hand.
 */
import type { RequestName } from "./requests.ts"

/**
 * Sorts the requests into sets that can be offered separately. Two of the sets have a single
 * member each: eval holds the request that runs JavaScript in a page, and stream holds watch,
 * whose answer has no end.
 */
export type ToolGroup = "core" | "manage" | "eval" | "stream"

/** A request as agents are offered it. */
export interface Tool {
  /** Whether it changes nothing, changes something, or removes something. */
  readonly effect: "read" | "write" | "destroy"
  /** Whether a second identical request changes nothing more. */
  readonly idempotent: boolean
  /** Whether it reaches web content or the network, and not the browser's own state alone. */
  readonly web: boolean
  /**
   * Chosen for each request and not by the prefix of its name: tab_move is in manage while the
   * other tab requests are in core, and action_run is in core while action_list is in manage. Look
   * at the entry itself before relying on a family of names.
   */
  readonly group: ToolGroup
  /**
   * A short label for people, in contrast to the key in COMMANDS, which is the name that a request
   * is called by. Changing a title therefore renames nothing that a caller sends.
   */
  readonly title: string
  /**
   * Written for the agent that picks a tool. Whether the user is asked first is said only in this
   * text, as Tool has no field for it, so a change to what needs consent must be carried over
   * here. The same goes for limits such as the 5–1440 minutes in mod_save: they are prose, and
   * nothing in this table enforces them.
   */
  readonly description: string
}

/**
 * Idempotent speaks of effects and not of answers: two snapshots of a page may differ, yet neither
 * changed it. The const assertion, here and on the presets below, keeps the effect a literal;
 * widened to string it would no longer fit Tool.
 */
const READ = { effect: "read", idempotent: true } as const
/**
 * For requests where a repeat adds up. Sending tab_open twice opens two tabs, and zooming in twice
 * goes two steps, which is why site_zoom is here while site_mute is a SETTING. A caller that got
 * no answer can't simply send such a request again.
 */
const WRITE = { effect: "write", idempotent: false } as const
/**
 * For requests that name the state to end in, not a step towards it. Muting a muted tab or
 * selecting the tab already shown leaves things as they are, so a repeat does no more than the
 * first call.
 */
const SETTING = { effect: "write", idempotent: true } as const
/**
 * Removing is idempotent because the second call finds nothing left to remove, as when the same
 * tab is closed twice. That says nothing about undoing it: the effect is what marks the loss, so a
 * caller has to look at both fields.
 */
const DESTROY = { effect: "destroy", idempotent: true } as const

/**
 * The Record type demands an entry for every RequestName and refuses keys that aren't one, so a
 * new request doesn't compile until it is described here. Presets set only effect and idempotent;
 * web, group, title and description are spelled out each time. The web flag follows what a request
 * reaches and not how much it changes: extension_install is true because it fetches from the
 * store, while extension_uninstall is false. From snapshot to dialog the entries deal with page
 * content or scripts, and there it is true throughout.
 */
export const COMMANDS: Readonly<Record<RequestName, Tool>> = {
  state: {
    ...READ,
    web: false,
    group: "core",
    title: "Browser state",
    description: "The tabs (id, title, URL, sidebar section, group), the active tab and the groups",
  },
  watch: {
    ...READ,
    web: false,
    group: "stream",
    title: "Watch state",
    description: "The browser's state on every change",
  },
  tab_open: {
    ...WRITE,
    web: true,
    group: "core",
    title: "Open tab",
    description: "Open a tab and wait for it to load",
  },
  tab_select: { ...SETTING, web: false, group: "core", title: "Switch tab", description: "Show a tab to the user" },
  tab_close: { ...DESTROY, web: false, group: "core", title: "Close tab", description: "Close a tab" },
  tab_navigate: {
    ...WRITE,
    web: true,
    group: "core",
    title: "Navigate",
    description: "Load a URL in a tab and wait for it",
  },
  tab_history: {
    ...WRITE,
    web: true,
    group: "core",
    title: "Back, forward, reload",
    description: "Go back, forward or reload",
  },
  tab_move: {
    ...SETTING,
    web: false,
    group: "manage",
    title: "Move tab",
    description: "Move a tab to Favorite, Pinned or Today",
  },
  group_create: {
    ...WRITE,
    web: false,
    group: "core",
    title: "Create group",
    description: "Make a named, coloured group of Today tabs, as for one task",
  },
  group_add: { ...SETTING, web: false, group: "core", title: "Add to group", description: "Put tabs in a group" },
  group_ungroup: {
    ...SETTING,
    web: false,
    group: "core",
    title: "Ungroup tabs",
    description: "Take tabs out of their group",
  },
  group_close: {
    ...DESTROY,
    web: false,
    group: "core",
    title: "Close group",
    description: "Close a group and every tab in it",
  },
  action_list: {
    ...READ,
    web: false,
    group: "manage",
    title: "List actions",
    description: "The browser's menu actions and whether each can run now",
  },
  action_run: {
    ...WRITE,
    web: false,
    group: "core",
    title: "Run action",
    description: "Run one of the browser's actions, as its menu item would",
  },
  site_permission: {
    ...SETTING,
    web: false,
    group: "manage",
    title: "Site permission",
    description: "Allow, block or reset a site's permission",
  },
  site_mute: { ...SETTING, web: false, group: "manage", title: "Mute tab", description: "Mute or unmute a tab" },
  site_zoom: {
    ...WRITE,
    web: false,
    group: "manage",
    title: "Zoom",
    description: "Zoom a tab in, out or back to 100%",
  },
  site_clear_data: {
    ...DESTROY,
    web: false,
    group: "manage",
    title: "Clear site data",
    description: "Clear the tab's site's cookies and storage (asks the user)",
  },
  extension_install: {
    ...SETTING,
    web: true,
    group: "manage",
    title: "Install extension",
    description: "Install an extension from the Chrome Web Store (asks the user)",
  },
  extension_uninstall: {
    ...DESTROY,
    web: false,
    group: "manage",
    title: "Uninstall extension",
    description: "Uninstall an extension (asks the user)",
  },
  extension_pin: {
    ...SETTING,
    web: false,
    group: "manage",
    title: "Pin extension",
    description: "Show or hide an extension's button in the address bar",
  },
  extension_popup: {
    ...WRITE,
    web: true,
    group: "manage",
    title: "Open extension popup",
    description:
      "Open an extension's toolbar popup over the active tab, as clicking its button does. Gives an id every page tool takes as its tab",
  },
  extension_popups: {
    ...READ,
    web: false,
    group: "manage",
    title: "Extension popups",
    description: "The extension popups that are open, with their ids",
  },
  extension_popup_close: {
    ...SETTING,
    web: false,
    group: "manage",
    title: "Close extension popup",
    description: "Close an extension's popup",
  },
  extension_logs: {
    ...READ,
    web: false,
    group: "manage",
    title: "Extension logs",
    description:
      "What an extension logged since Vesk started, in its service worker, its pages and its content scripts, oldest first; the newest 2000 are kept (asks the user for a password manager)",
  },
  downloads: {
    ...READ,
    web: false,
    group: "manage",
    title: "Downloads",
    description: "Downloads since Vesk started, with their files",
  },
  mod_list: {
    ...READ,
    web: false,
    group: "manage",
    title: "List Vesk mods",
    description: "Installed Vesk extension manifests and enabled states in the current profile",
  },
  mod_save: {
    ...SETTING,
    web: true,
    group: "manage",
    title: "Save Vesk mod",
    description:
      "Install or replace a Vesk extension by id (asks; once the user allows a mod until Stop, updates that reach the same sites, feed and storage go through without asking). Supply a complete v1 manifest with sidebar rows, UI, palette commands or site content. ui.source is one bundled script with Vesk.defineMod and Vesk.kit. Set ui.toolbar and ui.razaziVav widths (28–112 px), ui.sidebar and ui.newTab heights (48–360 px) or ui.commands with id, title and height. For live rows use source.url, source.minutes (5–1440) and text like {hits.0.title} for fields in public JSON.",
  },
  mod_delete: {
    ...DESTROY,
    web: false,
    group: "manage",
    title: "Delete Vesk mod",
    description: "Remove a Vesk extension by id (always asks)",
  },
  boost_list: {
    ...READ,
    web: false,
    group: "manage",
    title: "List boosts",
    description: "The user's boosts: per-site CSS, JavaScript, zapped elements, font, colours and tint",
  },
  boost_save: {
    ...SETTING,
    web: false,
    group: "manage",
    title: "Save boost",
    description:
      "Make or change the boost for a site; the fields given replace the boost's (asks the user, showing its JavaScript)",
  },
  boost_delete: {
    ...DESTROY,
    web: false,
    group: "manage",
    title: "Delete boost",
    description: "Delete a site's boost (asks the user)",
  },
  snapshot: {
    ...READ,
    web: true,
    group: "core",
    title: "Snapshot",
    description: "The page's accessibility tree with element refs (e12) to click, fill or read",
  },
  find: {
    ...READ,
    web: true,
    group: "core",
    title: "Find",
    description: "Lines of the snapshot that match text or a /regex/",
  },
  text: {
    ...READ,
    web: true,
    group: "core",
    title: "Page text",
    description: "The page's or an element's visible text",
  },
  screenshot: {
    ...READ,
    web: true,
    group: "core",
    title: "Screenshot",
    description: "A PNG of the tab, even when it is in the background",
  },
  click: { ...WRITE, web: true, group: "core", title: "Click", description: "Click an element by ref" },
  hover: { ...SETTING, web: true, group: "core", title: "Hover", description: "Move the pointer over an element" },
  fill: {
    ...SETTING,
    web: true,
    group: "core",
    title: "Fill",
    description: "Replace a field's text, optionally pressing Enter after",
  },
  fill_form: {
    ...SETTING,
    web: true,
    group: "core",
    title: "Fill form",
    description: "Fill many fields at once: text, checkboxes and radios (true or false), selects",
  },
  type: { ...WRITE, web: true, group: "core", title: "Type", description: "Type text into whatever has focus" },
  press: { ...WRITE, web: true, group: "core", title: "Press key", description: "Press a key or chord" },
  select: { ...SETTING, web: true, group: "core", title: "Select options", description: "Choose options in a select" },
  scroll: {
    ...WRITE,
    web: true,
    group: "core",
    title: "Scroll",
    description: "Scroll an element into view, or the page by pixels",
  },
  upload: {
    ...SETTING,
    web: true,
    group: "manage",
    title: "Upload files",
    description: "Set the files of a file input (asks the user)",
  },
  wait: {
    ...READ,
    web: true,
    group: "core",
    title: "Wait",
    description: "Wait for text, an element, the page to load, or a time",
  },
  screenshot_devices: {
    ...READ,
    web: true,
    group: "core",
    title: "Screenshots on devices",
    description:
      "Picture a page on several devices at once (mobile, tablet, laptop, desktop, or your own sizes), rendered side by side; fast JPEGs by default",
  },
  screenshot_styled: {
    ...READ,
    web: true,
    group: "core",
    title: "Styled screenshot",
    description:
      "A screenshot made to be shared: the tab, a URL, an element or a picture of your own, set in a browser or device frame on a background, with shadow, position, tilt and light cast over it. Looks right with no options; sized for twitter by default",
  },
  run_code: {
    ...WRITE,
    web: true,
    group: "core",
    title: "Run code against Vesk",
    description:
      "Run a JavaScript script that drives Vesk through `vesk.<request>(payload)`, for many steps in one call (open and group tabs, loop over pages, picture them). Runs sandboxed in Vesk; sensitive steps still ask the user",
  },
  eval: {
    ...WRITE,
    web: true,
    group: "eval",
    title: "Run JavaScript",
    description: "Run JavaScript in the page and get its result as JSON (asks the user)",
  },
  dialog: {
    ...WRITE,
    web: true,
    group: "core",
    title: "Answer dialog",
    description: "Accept or dismiss an alert, confirm or prompt",
  },
}

/** What a script may not ask: a stream without an end, and another script. */
export const NOT_IN_CODE: ReadonlyArray<RequestName> = ["watch", "run_code"]

/** What a request gives, in a line, for the tools that offer it to agents. */
export const RESULT_IN_BRIEF: Partial<Record<RequestName, string>> = {
  state:
    "{ tabs: { id: string; url: string; title: string; zone: string; loading: boolean }[]; activeTabId: string | null; groups: { id: string; name: string; color: string; tabs: string[] }[]; downloads: {…}[]; extensions: {…}[]; … }",
}
