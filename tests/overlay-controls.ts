/*
 * Lists what a user does in the overlays and settings, and which messages the interface has to
 * send for it. Each walk is a list of steps: first the act, such as the name of a control, a key
 * or a changed state, then the messages that follow from it. The steps of a walk build on each
 * other. An overlay merely asks for a change and goes on showing the state it was told, so a step
 * that needs another state has to bring it with `tells` or `opens`. The constants and small
 * functions at the top build messages and states that several walks share.
 */
import {
  type ActionId,
  type ArcSelection,
  type ChromiumSelection,
  DEFAULT_BROWSING_DATA,
  DEFAULT_THEME,
  ONE_PASSWORD_MOD,
  WEB_STORE_URL,
} from "@ferrune/protocol"
import { expect } from "vitest"
import { overlays } from "../apps/ui/preview/overlays.ts"
import { day } from "../apps/ui/preview/sample-day.ts"
import { besideIt, click, key, marks, opens, reads, retypes, type Step, tells, types, walk } from "./overlay-steps.ts"
import { page } from "./previewed-window.ts"

const profile = "default"
const run = (id: ActionId) => ({ _tag: "RunAction", id })
const close = { _tag: "CloseOverlay" }
/**
 * Sent when an overlay has gone from the screen, after the state no longer has it or has another
 * in its place.
 */
const left = { _tag: "FinishedOverlayExit" }
/**
 * Both can stand in one walk because an overlay only asks to be closed: it stays until it is told
 * so, and the second way finds it still open.
 */
const closes: ReadonlyArray<Step> = [
  [key("Escape"), close],
  [besideIt, close],
]
/** Where a menu opens. */
const somewhere = { x: expect.any(Number), y: expect.any(Number) }
/**
 * `over` is spread last, so it can add to the state and also replace the overlay.
 */
const settings = (section: string, over: object = {}) => tells({ overlay: { _tag: "Settings", section }, ...over })

const PAGE = "https://www.hautes-terres.example/recits/lacs-et-bruyeres"
/** Visited before, and open no more. */
const MUSEUM = "https://www.musee.example/"
/**
 * With its tab gone, the museum can be found in the history alone, and choosing it has to open a
 * tab instead of selecting one.
 */
const withoutMuseum = day.tabs.filter(({ url }) => url !== MUSEUM)
/**
 * Just the second archived tab, the one with the id "archived-1", since the ids count from 0.
 */
const archive = { after: "12Hours", tabs: overlays.Archive?.archive?.tabs.slice(1, 2) }

/**
 * Spread into both the overlay's state and the messages, so the two can't drift apart.
 */
const focusSessions = { id: "vesk.focus", command: "sessions" }
/**
 * Enabled, but without its provider, which is what makes the interface offer to install it.
 */
const passwords = { manifest: ONE_PASSWORD_MOD, enabled: true, rows: [], status: "Ready", providerState: "Missing" }
const installPasswords = { _tag: "UseModProvider", profile, id: ONE_PASSWORD_MOD.id, action: "Install" }
/**
 * Typed into the editor as JSON and then expected in the message, so it has to come through with
 * its fields unchanged.
 */
const ownMod = {
  manifestVersion: 1,
  id: "my.maps",
  name: "My maps",
  commands: [{ title: "Open maps", url: "https://maps.example/" }],
}
/**
 * Matches the named fields alone; a manifest may have more of them.
 */
const savesMod = (manifest: object) => ({ _tag: "SaveMod", profile, manifest: expect.objectContaining(manifest) })
/**
 * Has the form of a Chromium extension id, 32 letters from a to p, so that it is recognised at the
 * end of a link.
 */
const EXTENSION = "abcdefghijklmnopabcdefghijklmnop"

const importFromArc = (selection: ArcSelection) => ({ _tag: "ImportFromArc", selection })
/**
 * The profile is given apart from the parts, because the same parts are imported from one profile
 * and then from the other.
 */
const importFromChromium = (profileId: string, parts: Omit<ChromiumSelection, "profileId">) => ({
  _tag: "ImportFromChromium",
  selection: { profileId, ...parts },
})
const stopImport = { _tag: "StopImport" }
const arcImport = overlays.ArcImport?.arcImport
const chromiumImport = overlays.ChromiumImport?.chromiumImport
/** The import ends, and there is more to bring. */
const offersArcAgain: ReadonlyArray<Step> = [[tells({ arcImport: null })], [tells({ arcImport })]]
const offersChromiumAgain: ReadonlyArray<Step> = [[tells({ chromiumImport: null })], [tells({ chromiumImport })]]
/** Of one profile, then of the other. The sheet and the first steps have the same list. */
const picksBookmarks: ReadonlyArray<Step> = [
  ["Bookmarks"],
  ["History"],
  ["Import 1,204 Bookmarks", importFromChromium("1", { bookmarks: true, history: false })],
  ...offersChromiumAgain,
  ["Chrome · Work"],
  ["Import 1 Bookmark", importFromChromium("2", { bookmarks: true, history: false })],
]

/**
 * The state before any synchronising. The walk spreads it and changes what each stage needs.
 */
const sync = { connected: false, busy: false, lastSync: null, problem: null }
const passphrase = "correct horse battery"
/**
 * One theme of the user's own is added to the sample's, since it is the one that the walks delete.
 */
const themes = [...day.themes, { ...DEFAULT_THEME, id: "mine", name: "Mine", origin: "Custom" }]
/**
 * The exact colours can't be foreseen where they are added or shuffled, so their form is checked:
 * # and six lowercase hex digits, as in #e9f2ff.
 */
const COLOR = expect.stringMatching(/^#[\da-f]{6}$/)
const paints = (backdrop: object) => ({ _tag: "EditTheme", backdrop: expect.objectContaining(backdrop) })
const felt = { _tag: "PlayHaptic", pattern: "LevelChange" }

/**
 * The messages carry the place of the pressed button. This one and the next depend on the layout
 * and size of the previewed window, and have to change with them.
 */
const BUCKET = { x: 8, y: 864, width: 28, height: 28 }
const SITE_BUTTON = { x: 448, y: 6, width: 26, height: 30 }
/** Asked for at each press, since a drag can't wait for its file. */
const asksFor = (at: number) => ({ _tag: "DragDownload", id: `download-${at}` })
/**
 * What was typed. The kind, the screenshot and the diagnostics differ from step to step and are
 * added there.
 */
const report = { _tag: "SubmitFeedback", title: "No sound", details: "In films" }
const find = (text: string, forward: boolean) => ({ _tag: "FindInPage", text, forward })
/**
 * A change names just the fields that differ, not the whole boost.
 */
const boosts = (change: object) => ({ _tag: "ChangeBoost", id: "boost", change })
const permits = (permission: string, setting: string) => ({ _tag: "SetSitePermission", permission, setting })

/** The colours of the opening scene have reached the corner of its paper. */
const seesColours = async () => {
  // It is painted time and again only while it may move.
  await page.preferReducedMotion(false)
  // Copies one pixel of the scene's corner within an animation frame and compares its red with its
  // blue. A grey has as much of one as of the other and fails; red 240 beside blue 180 differs by
  // 60 and passes.
  await page.until(`new Promise((resolve) => {
    const { document, requestAnimationFrame } = frames.overlay
    requestAnimationFrame(() => {
      const corner = new OffscreenCanvas(1, 1).getContext("2d")
      corner.drawImage(document.querySelector(".intro-paper"), 0, 0)
      const [red, , blue] = corner.getImageData(0, 0, 1, 1).data
      resolve(red - blue > 50)
    })
  })`)
  // Set back for the steps that follow, which would otherwise meet moving parts.
  await page.preferReducedMotion(true)
}

// The bar is closed while the museum's tab is taken away, and opened again with that state. The
// same search then ends in two ways: Enter opens the full address from the history, while Tab
// first completes the text to "musee.example" and Enter opens that. In the mode for the current
// tab the bar starts with the page's address, so Enter alone navigates to it. In the mode for a
// split, a tab found is put beside the page, and any other text goes into a new tab there.
walk("the command bar goes to tabs, pages and searches, and runs commands", [
  // It is told the history only once.
  [opens("Palette")],
  [tells({ overlay: null }), left],
  [tells({ tabs: withoutMuseum, archive })],
  [opens("Palette")],
  [reads(".new-tab-mods h3", "Focus tracker")],
  ["Agenda", { _tag: "SelectTab", id: "agenda" }],
  ["Copy URL", run("CopyUrl")],
  [key("ArrowUp")],
  [key("Enter"), { _tag: "SelectTab", id: "depot" }],
  [types("musée")],
  ["Musée des Arts", { _tag: "OpenTab", input: MUSEUM }],
  [retypes("billets.ex")],
  ["Restore from Archive", { _tag: "RestoreArchivedTab", id: "archived-1" }],
  [retypes("track focus")],
  ["Track focus sessions", { _tag: "OpenModCommand", profile, ...focusSessions, detach: false }],
  [retypes("open hacker")],
  ["Open Hacker News", { _tag: "OpenTab", input: "https://news.ycombinator.com/" }],
  [retypes("mus")],
  [key("Enter"), { _tag: "OpenTab", input: MUSEUM }],
  [retypes("mus")],
  [key("Tab")],
  [key("Enter"), { _tag: "OpenTab", input: "musee.example" }],
  ...closes,
  [opens("Palette", { overlay: { _tag: "Palette", mode: "CurrentTab" }, mods: [passwords] })],
  [key("Enter"), { _tag: "NavigateTab", id: "terres", input: PAGE }],
  [opens("Palette", { overlay: { _tag: "Palette", mode: "Split" } })],
  ["Comparatif de tentes", { _tag: "SplitWithTab", id: "garde", side: "Right" }],
  [types("tents")],
  [key("Enter"), { _tag: "SplitWithNewTab", input: "tents" }],
  [opens("Palette", { overlay: { _tag: "Palette", mode: "CurrentTab" } })],
  [types("install 1pass")],
  ["Install 1Password", installPasswords],
])

// The button and Escape both lead back to the commands, and neither closes the bar. In a window of
// its own the command is the same one, with `detach` set.
walk("a mod's command is left, or gets a window of its own", [
  [opens("Palette", { overlay: { _tag: "Palette", mode: "NewTab", mod: focusSessions } })],
  // It gets the keyboard once it has loaded, and would keep the Escape below.
  [() => page.find(".mod-widget-command > [data-keyboard=given]")],
  ["Back to commands", { _tag: "BackModCommand" }],
  [key("Escape"), { _tag: "BackModCommand" }],
  ["Pop out command", { _tag: "OpenModCommand", profile, ...focusSessions, detach: true }],
  ["Close command", close],
])

// The first tab is selected at the start, so one ArrowDown leads to the second, "archived-1". A
// search selects its first result anew, and Enter then gives back "archived-3". Forgetting a tab
// just sends a message here; the list stays as it was told.
walk("the archive gives tabs back, and forgets them", [
  [opens("Archive")],
  [marks("12 hours")],
  [key("ArrowDown")],
  [key("Enter"), { _tag: "RestoreArchivedTab", id: "archived-1" }],
  ["Météo", { _tag: "RestoreArchivedTab", id: "archived-2" }],
  ["Remove from Archive", { _tag: "ForgetArchivedTab", id: "archived-2" }],
  ["7 days", { _tag: "SetArchiveAfter", after: "7Days" }],
  [types("musée")],
  [key("Enter"), { _tag: "RestoreArchivedTab", id: "archived-3" }],
  ["Close", close],
  ...closes,
])

// The text of a row is read without a gap between name and keys, hence "Zoom InCtrl+" for "Zoom
// In" with "Ctrl+".
walk("the shortcuts are searched", [
  [opens("Shortcuts")],
  [types("zoom")],
  [reads("li.result", "Zoom InCtrl+", "Zoom OutCtrl-")],
  ["Close", close],
  ...closes,
])

// Items are answered by number, and those of the submenu count on in the same menu: "Maison" is
// item 4. The first Escape closes the submenu and sends nothing. ArrowDown then goes on from its
// parent to item 5, and another Escape dismisses the whole menu.
walk("a menu answers with the item that is chosen, also in a submenu", [
  [opens("Menu")],
  ["Pin Tab", { _tag: "ChooseMenuItem", menu: 1, item: 1 }],
  ["Move to Profile"],
  ["Maison", { _tag: "ChooseMenuItem", menu: 1, item: 4 }],
  [key("Escape")],
  [key("ArrowDown")],
  [key("Enter"), { _tag: "ChooseMenuItem", menu: 1, item: 5 }],
  [key("Escape"), { _tag: "DismissMenu", menu: 1 }],
  [besideIt, { _tag: "DismissMenu", menu: 1 }],
])

// The list of live folders is told to be empty, so that the item for pull requests doesn't depend
// on the sample. An item sends its action and not a close, which is why the walk can press one
// after the other.
walk("the menu of what is new runs its actions", [
  [opens("NewMenu", { liveFolders: [] })],
  ["New Profile", run("NewProfile")],
  ["New Private Profile", run("NewPrivateProfile")],
  ["New Folder", run("NewFolder")],
  ["New Pull Requests Folder", run("NewPullRequestsFolder")],
  ["Edit Theme…", run("EditTheme")],
  ["Import from Arc…", run("ImportFromArc")],
  ["Import Bookmarks and History…", run("ImportBookmarks")],
  ["New Tab", run("NewTab")],
  [key("ArrowDown")],
  [key("Enter"), run("NewProfile")],
  ...closes,
])

// Presses take parts away from what is picked. "Dark pages" changes one extension, so "Extensions"
// is picked in part, and pressing that picks both. "Word keeper" then drops out, which leaves
// "Dark pages" as the only id in the message. The button counts along and says "Import 1 Tab" for
// the one space that is left. "Stop" ends the import and closes the sheet, while "Hide" closes the
// sheet and lets the import run.
walk("of Arc comes what is picked", [
  [opens("ArcImport")],
  ["Favorites"],
  ["Work"],
  ["Sign-ins"],
  ["Dark pages"],
  ["Extensions"],
  ["Word keeper"],
  [
    "Import 1 Tab",
    importFromArc({ favorites: false, spaceIds: ["home"], cookies: false, extensionIds: ["Dark pages"] }),
  ],
  ["Not Now", close],
  ...closes,
  [opens("ArcFailed")],
  ["Try Again", { _tag: "OpenArcImport" }],
  ["Close", close],
  [opens("ArcImporting")],
  ["Stop", close, stopImport],
  ["Hide", close],
  [opens("ArcImported")],
  [reads(".import-problems li", "Word keeper couldn't be installed from the Chrome Web Store.")],
  ["Done", close],
  [key("Enter"), close],
  [opens("ArcNotFound")],
  ["Close", close],
])

// Enter after "Not Now" closes once more, but after a change to the picks it starts the import.
// The picks outlast the progress sheet: bookmarks were off and history on, so the two presses at
// the start of `picksBookmarks` turn them round, to bookmarks without history. Changing the
// profile keeps them too, as the message for "2" shows.
walk("of another browser comes what is picked", [
  [opens("ChromiumScanning")],
  ["Not Now", close],
  [opens("ChromiumImport")],
  ["Not Now", close],
  [key("Enter"), close],
  ["Bookmarks"],
  [key("Enter"), importFromChromium("1", { bookmarks: false, history: true })],
  [opens("ChromiumImporting")],
  ["Stop", close, stopImport],
  ["Hide", close],
  [opens("ChromiumImport")],
  ...picksBookmarks,
  ...closes,
  [opens("ChromiumImported")],
  ["Done", close],
])

// The choice on sharing usage is sent by "Get Started" alone; the presses before it send nothing.
// An import sends what is picked at that moment: without tabs and sign-ins just the two extensions
// remain, and when the list is offered again, sign-ins go back in and extensions out. "Continue"
// follows once the state says that the import from Arc has ended. The other browser has its turn
// after that, then the theme and the default browser, and the last "Not Now" closes it all.
walk("the first steps do what is wanted, and end in the browser", [
  [opens("Onboarding", { arcImport, chromiumImport }), { _tag: "StartedIntro" }],
  [() => page.find(".intro > .intro-mark")],
  [key("a")],
  [seesColours],
  ["Share anonymous usage"],
  [key("Enter")],
  ["Share anonymous usage"],
  ["Get Started", { _tag: "SetUsageSharing", enabled: false }],
  ["Tabs"],
  ["Sign-ins"],
  [
    "Import 2 Extensions",
    importFromArc({ favorites: false, spaceIds: [], cookies: false, extensionIds: ["Dark pages", "Word keeper"] }),
  ],
  ...offersArcAgain,
  ["Sign-ins"],
  ["Extensions"],
  ["Import Sign-ins", importFromArc({ favorites: false, spaceIds: [], cookies: true, extensionIds: [] })],
  [tells({ arcImport: overlays.ArcImported?.arcImport })],
  ["Continue"],
  ["Bookmarks"],
  [key("Enter"), importFromChromium("1", { bookmarks: false, history: true })],
  ...offersChromiumAgain,
  ...picksBookmarks,
  ["Not Now"],
  ["Sunset", { _tag: "SelectTheme", id: "sunset" }],
  ["Continue"],
  ["Make Ferrune the Default", run("MakeDefaultBrowser")],
  ["Not Now", close],
  [tells({ overlay: null }), left],
])

// A known engine is set as soon as it is chosen, while a custom one needs an address, with %s in
// the place of the search, and "Save". From "Import…" one Tab leads to the import from Arc. The
// first Escape gives up the typed address and sends nothing, so `closes` has to come after it. The
// buttons for the engines are looked for once the state has an `engineTrial`, with the page's
// address as its origin.
walk("the general settings are changed", [
  [settings("General", { sidebarWidth: 300 })],
  [marks("Unified", "Show sidebar", "Show window buttons", "12 hours", "Balanced", "Ask before quitting")],
  ["Make default", run("MakeDefaultBrowser")],
  ["Search engine"],
  ["DuckDuckGo", { _tag: "SetSearchEngine", engine: { _tag: "DuckDuckGo" } }],
  ["Search engine"],
  ["Custom…"],
  ["Custom search address"],
  [types("https://search.example/?q=%s")],
  ["Save", { _tag: "SetSearchEngine", engine: { _tag: "Custom", template: "https://search.example/?q=%s" } }],
  ["Top", { _tag: "SetAddressBar", place: "TopBar" }],
  ["Show sidebar", run("ToggleSidebar")],
  ["Reset", run("ResetSidebarWidth")],
  ["Show window buttons", { _tag: "SetWindowButtonsShown", shown: false }],
  ["24 hours", { _tag: "SetArchiveAfter", after: "24Hours" }],
  ["Open Archive", run("ShowArchive")],
  ["Maximum", { _tag: "SetMemorySaver", mode: "Maximum" }],
  ["Ask before quitting", { _tag: "SetConfirmQuit", confirm: false }],
  ["Import…", run("ImportBookmarks")],
  [key("Tab")],
  [key("Enter"), run("ImportFromArc")],
  ["Close", close],
  // The first one takes back what was typed.
  [key("Escape")],
  ...closes,
  [tells({ engineTrial: { current: "WebKit", sameWindow: true, origin: PAGE, siteEngine: null } })],
  ["Open in Chromium", run("OpenInOtherEngine")],
  ["Open this site in WebKit", run("ToggleSiteEngine")],
])

// ArrowDown moves from the general section to the next one, the look. The press on the opacity's
// slider has to give 0.65, so the expected number changes with the slider's range.
walk("the look is changed in the settings", [
  [settings("General", { themes })],
  [key("ArrowDown")],
  [marks("Auto", "Ferrune")],
  ["Dark", { _tag: "SetThemeMode", mode: "Dark" }],
  ["Window opacity", { _tag: "SetWindowOpacity", opacity: 0.65 }],
  ["Edit…", run("EditTheme")],
  ["Mine", { _tag: "SelectTheme", id: "mine" }],
  ["Delete Mine", { _tag: "DeleteTheme", id: "mine" }],
  ["Import themes from Arc…", run("ImportArcThemes")],
  [tells({ windowButtons: "System" })],
  ["Gold", { _tag: "SetAppIcon", icon: "Gold" }],
])

// A name is sent on Enter, and also when its field is left: pressing "Activer" first sends the new
// name and then the change of profile, in that order. A new synchronisation asks for the
// passphrase twice, with Tab between the fields, and joining one asks for it once. Creating,
// failing and connecting don't happen here, so `tells` brings the state that follows each of them.
// The problem has to be shown beside the way to join.
walk("profiles are named, chosen and synchronised in the settings", [
  [settings("General", { sync })],
  ["Profils"],
  ["Name of Atelier"],
  [retypes("Chalet")],
  [key("Enter"), { _tag: "RenameProfile", id: "default", name: "Chalet" }],
  ["Name of Maison"],
  [retypes("Refuge")],
  ["Activer", { _tag: "RenameProfile", id: "home", name: "Refuge" }, { _tag: "SelectProfile", id: "home" }],
  ["Options de Maison", { _tag: "ShowProfileMenu", id: "home", ...somewhere }],
  ["Nouveau profil", run("NewProfile")],
  ["Configurer la synchronisation"],
  [types(passphrase)],
  [key("Tab")],
  [types(passphrase)],
  ["Choisir un dossier…", { _tag: "Create", passphrase }],
  [tells({ sync: { ...sync, dropbox: "Join", problem: "Phrase secrète incorrecte." } })],
  [reads("[role=alert]", "Phrase secrète incorrecte.")],
  ["Rejoindre Dropbox"],
  [types(passphrase)],
  ["Rejoindre via Dropbox", { _tag: "Join", passphrase, dropbox: true }],
  [tells({ sync: { ...sync, connected: true } })],
  ["Synchroniser", { _tag: "Now" }],
  ["Déconnecter", { _tag: "Disconnect" }],
])

// A mod from the store is offered for the site of the current page, so the first one is saved with
// "hautes-terres.example". Retyping the domain changes the manifest that is saved, even with its
// editor opened in between. "Keep" answers the question about removing and sends nothing, so it
// has to be asked again before "Remove". Editing a mod replaces it under the same id. The list is
// told anew at the end, since the mod that lacks its provider isn't in the sample.
walk("mods are added, changed and removed in the settings", [
  [settings("General")],
  ["Extensions"],
  ["Search Vesk Store"],
  [types("sponsored")],
  [reads(".mod-listing", "View Hide sponsored slots")],
  ["View Hide sponsored slots"],
  ["Vesk Store"],
  ["View Hide sponsored slots"],
  ["Add mod", savesMod({ content: expect.objectContaining({ host: "hautes-terres.example" }) })],
  ["Vesk Store"],
  ["View Reading width"],
  ["Site domain"],
  [retypes("atlas.example")],
  ["Review or edit manifest"],
  ["Add mod", savesMod({ content: expect.objectContaining({ host: "atlas.example" }) })],
  ["Enable Focus tracker", { _tag: "SetModEnabled", profile, id: "vesk.focus", enabled: false }],
  [
    "Toolbar for Focus tracker",
    { _tag: "SetModSurface", profile, id: "vesk.focus", surface: "toolbar", visible: false },
  ],
  ["Remove Focus tracker"],
  ["Keep"],
  ["Remove Focus tracker"],
  ["Remove", { _tag: "RemoveMod", profile, id: "vesk.focus" }],
  ["Edit"],
  ["Replace weather.rome", savesMod({ id: "weather.rome" })],
  ["Custom mod"],
  ["Cancel"],
  ["Custom mod"],
  ["Vesk mod manifest"],
  [types(JSON.stringify(ownMod))],
  ["Add mod", savesMod(ownMod)],
  [tells({ mods: [passwords] })],
  ["Install…", installPasswords],
])

// The id is taken out of a pasted link, whose address before it doesn't matter, and Enter and
// "Install" send the same. The failure is told for that same id. Removing takes a second press, on
// the question, before anything is sent. Opening the store also closes the settings, because the
// page opens behind them.
walk("extensions are added, shown and removed in the settings", [
  [settings("Extensions")],
  ["Installed · 3"],
  ["Chrome extensions · 6"],
  ["Open Chrome Web Store", { _tag: "OpenTab", input: WEB_STORE_URL }, close],
  ["Chrome Web Store link or id"],
  [types(`https://store.example/detail/${EXTENSION}`)],
  [key("Enter"), { _tag: "InstallExtension", id: EXTENSION }],
  ["Install", { _tag: "InstallExtension", id: EXTENSION }],
  [tells({ extensionInstall: { _tag: "Failed", id: EXTENSION, message: "No such extension" } })],
  [reads(".extension-note-error", "Could not install it: No such extension")],
  ["Install Bitwarden", { _tag: "InstallExtension", id: "nngceckbapebfimnlniiiahkandclblb" }],
  ["Show Coffre in the address bar", { _tag: "ToggleExtensionPinned", id: "Coffre" }],
  ["Remove Coffre"],
  ["Remove", { _tag: "UninstallExtension", id: "Coffre" }],
  ["Add shortcut…"],
  ["Add mod", savesMod(ONE_PASSWORD_MOD)],
])

// "Cancel" keeps what was picked: today and no cookies were chosen before it, and are in the
// message after the question is asked again. The other fields come from the defaults. Clearing
// passes through two told states, and "Cleared" is shown after the second. With two clients in the
// state, there is something for "Disconnect" to stop.
walk("data is cleared, agents are stopped and help is found in the settings", [
  [settings("General", { agent: { enabled: true, clients: 2, driving: [] } })],
  ["Confidentialité"],
  [marks("Last Hour", "Browsing history", "Cookies and site data", "Cached images and files")],
  ["Today"],
  ["Cookies and site data"],
  ["Clear browsing data…"],
  ["Cancel"],
  ["Clear browsing data…"],
  ["Clear", { _tag: "ClearBrowsingData", data: { ...DEFAULT_BROWSING_DATA, range: "Today", cookies: false } }],
  [tells({ clearing: "Clearing" })],
  [tells({ clearing: "Cleared" })],
  [reads(".clear-foot [role=status]", "Cleared")],
  ["Agents"],
  [marks("Allow agent control")],
  ["Allow agent control", run("ToggleAgentControl")],
  ["Disconnect", { _tag: "StopAgents" }],
  ["À propos"],
  ["Show", run("ShowShortcuts")],
  ["Profils, profil actif Atelier"],
  ["Nouveau profil", run("NewProfile")],
])

// Enter sends the name and leaves the panel open. A press beside the panel must not lose what was
// typed, so the name is sent then too, after the close and not before it. Whoever handles the two
// messages has to accept a new name for a panel that has already gone.
walk("a profile gets its name and its icon", [
  [opens("EditProfile")],
  [marks("leaf")],
  [types("Chalet")],
  [key("Enter"), { _tag: "RenameProfile", id: "default", name: "Chalet" }],
  ["coffee", { _tag: "SetProfileIcon", id: "default", icon: { _tag: "Glyph", name: "coffee" } }],
  ["🎨", { _tag: "SetProfileIcon", id: "default", icon: { _tag: "Emoji", emoji: "🎨" } }],
  [key("Escape"), close],
  ["Profile Name"],
  [retypes("Refuge")],
  [besideIt, close, { _tag: "RenameProfile", id: "default", name: "Refuge" }],
])

// A press on a file first asks for it, in case a drag follows, and then does what the button says;
// the number is that of the download. The right button asks for nothing and opens the menu alone.
// The pointer is put where the small card appears before that opens, as a card without a pointer
// on it would close. The last step moves it away to see just that.
walk("downloads are opened, shown, stopped and tried again", [
  [opens("AllDownloads")],
  ["Open Folder", { _tag: "OpenDownloadsFolder" }],
  ["panorama.jpeg", asksFor(2), { _tag: "OpenDownload", id: "download-2" }],
  ["Close", close],
  ...closes,
  // The small card closes once the pointer is elsewhere.
  [() => page.hover(".bucket-copy")],
  [opens("Downloads")],
  [reads("[role=progressbar]", "refuges-2026.pdf", "carte.tiff")],
  ["traces.gpx", asksFor(1), { _tag: "OpenDownload", id: "download-1" }],
  ["Show in Folder: traces.gpx", asksFor(1), { _tag: "RevealDownload", id: "download-1" }, close],
  ["Cancel Download: refuges-2026.pdf", asksFor(0), { _tag: "CancelDownload", id: "download-0" }],
  ["Retry: atlas.zip", asksFor(3), { _tag: "RetryDownload", id: "download-3" }],
  [() => click("panorama.jpeg", "right"), { _tag: "ShowDownloadMenu", id: "download-2" }],
  ["Show All", { _tag: "OpenDownloads", anchor: BUCKET, expanded: true }],
  ["Downloads", { _tag: "OpenDownloads", anchor: BUCKET, expanded: true }],
  [() => page.hover(".outside"), close],
])

// A report starts as a bug, with diagnostics. One press leaves out the screenshot, and a press on
// the version leaves out the diagnostics, which turns the second report into an idea with neither.
// Once the failure is told, the typed text and these choices must still be there, because "Try
// Again" sends them unchanged.
walk("a report is sent as it was written, and again when that failed", [
  [opens("Feedback")],
  [types("No sound")],
  ["Details"],
  [types("In films")],
  ["Attach a screenshot"],
  ["Send Report", { ...report, kind: "Bug", screenshot: false, diagnostics: true }],
  ["Ferrune 1.0.0"],
  ["Idea"],
  [key("Control+Enter"), { ...report, kind: "Idea", screenshot: false, diagnostics: false }],
  [tells({ overlay: { _tag: "Feedback", sending: false, failed: true } })],
  ["Try Again", { ...report, kind: "Idea", screenshot: false, diagnostics: false }],
  ["Cancel", close],
  ...closes,
])

// Typing searches at once and forward; Shift with Enter goes back, as "Previous Match" does. The
// peek's heading is read without a gap between title and host, hence "Atlasatlas.example". Its
// search field comes with the told `finding`, which starts with no search made, and has to have
// the keyboard, as the text is typed without a press before it.
walk("a page is searched both ways, also in a peek", [
  [opens("Find")],
  [types("hut"), find("hut", true)],
  [reads(".count", "3 of 12")],
  [key("Shift+Enter"), find("hut", false)],
  ["Next Match", find("hut", true)],
  ["Previous Match", find("hut", false)],
  [key("Enter"), find("hut", true)],
  ["Done", close],
  [key("Escape"), close],
  [opens("Peek")],
  [reads(".peek .heading", "Atlasatlas.example")],
  ["Open in Tab", { _tag: "OpenPeekInTab" }],
  ["Close", close],
  ...closes,
  [tells({ peek: { ...overlays.Peek?.peek, finding: { request: 1, searched: false, matches: 0, active: 0 } } })],
  [types("map"), find("map", true)],
])

// A press on a permission asks for the other setting: the camera becomes allowed, and the
// location, which is on, blocked. Sound has a message of its own. The extension is told where its
// button is, so that its window can open beside it. Developer tools and the store also close the
// panel. A certificate error in the tabs has to turn "Secure" into "Not Secure" while the panel is
// open.
walk("a site is shared, pictured, and permitted what the user says", [
  [opens("SiteControls")],
  [reads(".site-controls .on .label", "Location", "Sound")],
  [reads(".site-controls .blocked .label", "Microphone")],
  ["Share…", { _tag: "ShareSite", ...somewhere }],
  ["Copy Link", run("CopyUrl")],
  ["Screenshot", { _tag: "CaptureSite" }],
  ["Developer Tools", run("OpenDevTools"), close],
  ["Boost hautes-terres.example", { _tag: "CreateBoost" }],
  ["Zap", { _tag: "ZapElements" }],
  [
    "Coffre",
    { _tag: "ActivateExtension", profile, id: "Coffre", menu: false, anchor: SITE_BUTTON, alignment: "bottom left" },
  ],
  ["Show Coffre in the Address Bar", { _tag: "ToggleExtensionPinned", id: "Coffre" }],
  ["Add Extension", { _tag: "OpenTab", input: WEB_STORE_URL }, close],
  ["Camera", permits("Camera", "Allow")],
  ["Location", permits("Location", "Block")],
  ["Sound", { _tag: "ToggleSiteMuted" }],
  ["Zoom Out", { _tag: "ZoomSite", direction: "Out" }],
  ["Zoom In", { _tag: "ZoomSite", direction: "In" }],
  ["More Site Controls", { _tag: "ShowSiteMenu", ...somewhere }],
  [reads(".security", "Secure")],
  [tells({ tabs: day.tabs.map((tab) => ({ ...tab, certificateError: true })) })],
  [reads(".security", "Not Secure")],
  ...closes,
])

// Choosing a font, colours or a tint also sends `enabled: true`, so a boost that was turned off
// works again as soon as its look is changed. "Save" sends both kinds of code in one change,
// though they are edited one after the other. "Back" leaves the code without sending anything.
walk("a site's boost is changed", [
  [opens("Boost")],
  [reads(".looks [aria-pressed=true]", "Serif", "Original", "Amber")],
  ["Boost hautes-terres.example", boosts({ enabled: false })],
  ["Monospace", boosts({ font: "Mono", enabled: true })],
  ["Sepia", boosts({ colors: "Sepia", enabled: true })],
  ["Sky", boosts({ tint: "Sky", enabled: true })],
  ["Show Zapped Elements Again", boosts({ zaps: [] })],
  ["Code"],
  ["CSS"],
  [retypes("p {}")],
  ["JavaScript"],
  [types("alert()")],
  ["Save", boosts({ css: "p {}", js: "alert()" })],
  ["Code"],
  ["Back"],
  ["Code"],
  ["Delete Boost", { _tag: "DeleteBoost", id: "boost" }],
])

// The edits start from the two colours of the told theme and not from the edit before: adding
// gives three, removing one and shuffling two. The pad is pressed in a fixed place, which gives
// exact colours, while the arrow key's result is checked by form. The sliders also send a haptic
// tick after the change. Grain is compared loosely, as a step of a fraction needn't give exactly
// 0.13.
walk("a theme is mixed, chosen and deleted", [
  [opens("ThemeEditor", { themes })],
  [marks("Auto: follow the system", "Ferrune")],
  ["Light", { _tag: "SetThemeMode", mode: "Light" }],
  ["Add a color", paints({ colors: [COLOR, COLOR, COLOR] })],
  ["Remove a color", paints({ colors: [COLOR] })],
  ["Shuffle colors", paints({ colors: [COLOR, COLOR] })],
  [() => page.click(".color-pad"), paints({ colors: ["#e9f2ff", "#ebebeb"] })],
  ["Dark", { _tag: "SetThemeMode", mode: "Dark" }],
  [key("Tab")],
  [key("ArrowLeft"), paints({ colors: [COLOR, COLOR] })],
  ["Intensity", paints({ intensity: 0.5 }), felt],
  ["Grain"],
  [key("ArrowUp"), paints({ grain: expect.closeTo(0.13) }), felt],
  ["Sky", { _tag: "SelectTheme", id: "sky" }],
  ["More themes"],
  ["Mine", { _tag: "SelectTheme", id: "mine" }],
  ["Delete Mine", { _tag: "DeleteTheme", id: "mine" }],
  ["Import from Arc", run("ImportArcThemes")],
  ["Previous themes"],
  ["Paper", { _tag: "SelectTheme", id: "paper" }],
  ...closes,
])

// Leaving a question has to send an answer and not just a close, since whoever asked is waiting
// for one: "Dismiss" for a permission, null in place of a name and password. `left` reports that
// the first question has gone when the second takes its place.
walk("a question that is left is refused", [
  [opens("PermissionPrompt")],
  [besideIt, { _tag: "AnswerPermissionPrompt", id: "1", answer: "Dismiss" }],
  [key("Escape"), { _tag: "AnswerPermissionPrompt", id: "1", answer: "Dismiss" }],
  [opens("SignIn"), left],
  [besideIt, { _tag: "AnswerSignIn", id: "1", credentials: null }],
  [key("Escape"), { _tag: "AnswerSignIn", id: "1", credentials: null }],
])

// The split has to be asked for before the drag is reported as ended, so the three messages are
// checked in this order.
walk("a tab that is dragged to the page's edge comes to lie there", [
  [opens("SplitDrop", { overlay: { _tag: "SplitDrop", tab: "garde" } })],
  [
    () => page.drag("[data-tab=garde]", ".edge.right"),
    { _tag: "BeganTabDrag", id: "garde" },
    { _tag: "SplitWithTab", id: "garde", side: "Right" },
    { _tag: "EndedTabDrag" },
  ],
])

// A toast is read and not pressed, so this walk expects no message.
walk("what was done is said", [[opens("Toast")], [reads(".toast .float", "Copied URL")]])
