/*
 * Checks what an extension passes to a named API function and hands back the values to use, or
 * fails with a TypeError. Small readers are combined into larger ones and gathered in ARGUMENTS,
 * which holds one reader for the whole argument list of a function. A caller narrows a name with
 * isFunctionName, then argumentsOf looks up its reader and runs it. The types come from the same
 * table, so one entry sets both the check at run time and what the compiler expects. Callers must
 * go on with the returned list, since a reader may change a value on its way.
 */
import type { ScriptSource } from "../content/page-script.ts"
import { requestRule } from "../rules/rule-shape.ts"
import {
  anything,
  conditions,
  either,
  flag,
  integer,
  list,
  text as longText,
  maybe,
  number,
  object,
  oneOf,
  options,
  type Read,
  type Shaped,
  table,
  tuple,
} from "../shape.ts"
import type { UrlFilter } from "../shared/event.ts"
import { shownText } from "../shared/shown-text.ts"

/** Chromium has no longer address either, and each window holds those of all tabs. */
const MOST_LETTERS = 2 * 1024 * 1024
/** For all but what an extension runs, draws, copies or sends. */
const text: Read<string> = (value, place) => {
  // The type is checked first, so that the length below is taken from a string.
  const read = longText(value, place)
  // A string of exactly 2,097,152 letters still passes, and one more fails. Letters are counted as
  // JavaScript does, so an emoji outside the basic plane counts as two. The message names the
  // place and not the value, which would be huge.
  if (read.length > MOST_LETTERS) throw new Error(`The value for '${place}' is too long.`)
  return read
}
/**
 * Unlike a mere check, this returns what shownText makes of the string. It builds on longText, so
 * the limit of the reader above isn't part of it.
 */
const shown: Read<string> = (value, place) => shownText(longText(value, place))

/**
 * The limit on length holds for each string and not for their sum. "events.listen" uses this as
 * its whole argument list, without a tuple around it, so there the strings are the arguments
 * themselves.
 */
const texts = list(text)
const integers = list(integer)
/**
 * Takes 7 as well as [7, 8], so a function that uses it has to handle both forms. "tabs.highlight"
 * puts it in by shorthand, which makes the name of this constant the name of the field that
 * extensions send: renaming it would change the API.
 */
const tabs = either(integer, integers)
/**
 * The getters of the action wrap this in maybe, so the whole object can be missing and not just
 * its tabId.
 */
const ofTab = options({ tabId: integer })
/**
 * Both kinds of registered scripts, those of scripting and of userScripts, are looked up and
 * unregistered with this filter.
 */
const ids = conditions({ ids: texts })
/**
 * The number 12 and the string "12" both pass. The same reader serves an item's own id and its
 * parentId, so an item created under either kind of id can be named as a parent.
 */
const menuId = either(text, integer)

/**
 * A plain record of readers and not yet a reader, so that "tabs.create" can spread it and add
 * index and windowId, while "tabs.update" takes it as it is. A field added here is accepted by
 * both.
 */
const changedTab = {
  url: text,
  active: flag,
  selected: flag,
  highlighted: flag,
  muted: flag,
  pinned: flag,
  openerTabId: integer,
  autoDiscardable: flag,
}
/**
 * Shared by "tabGroups.update" and "tabGroups.query". The title goes through the same reader when
 * it is set and when it is searched for, so both arrive in the same form.
 */
const group = { title: shown, color: text, collapsed: flag }
/**
 * The four functions that read windows share this, each with maybe around it, so they can be
 * called without details.
 */
const windowDetails = options({ populate: flag, windowTypes: texts })
/**
 * What stands in the first record may be left out, and what stands in the second must be given: a
 * move needs its index, but not a window. The parameter called place in the readers above is
 * something else, namely the words that tell an error message where a value was.
 */
const place = options({ windowId: integer }, { index: integer })

/**
 * Has no id, because creating and updating get it from different places: "contextMenus.create"
 * adds it as a field of this object, and "contextMenus.update" takes it as a separate first
 * argument.
 */
const menuItem = {
  title: shown,
  type: oneOf("normal", "checkbox", "radio", "separator"),
  parentId: menuId,
  contexts: either(text, texts),
  documentUrlPatterns: texts,
  targetUrlPatterns: texts,
  checked: flag,
  enabled: flag,
  visible: flag,
}

/**
 * The tab must be named, while the frames in it may be left open. Its users write { target } by
 * shorthand, so this constant's name is also the field's name and can't be changed alone.
 */
const target = conditions({ frameIds: integers, documentIds: texts, allFrames: flag }, { tabId: integer })
/**
 * Inserting and removing share this, so a style can be taken out with the same object that put it
 * in. A stylesheet of 3,000,000 letters passes as css, but a path in files is held to the limit.
 */
const styling = options({ css: longText, files: texts, origin: text }, { target })
/**
 * Registering and updating read the same shape. An update may name only what changes, so the id
 * alone is demanded here, and a script without matches gets through this check in both cases.
 */
const contentScripts = list(
  options(
    {
      matches: texts,
      excludeMatches: texts,
      js: texts,
      css: texts,
      allFrames: flag,
      matchOriginAsFallback: flag,
      runAt: text,
      world: text,
      persistAcrossSessions: flag,
    },
    { id: text },
  ),
)
/**
 * Code is read without the limit on length, a file's path with it. The cast puts ScriptSource in
 * place of the type that the shape yields, so a change to ScriptSource has to be followed here by
 * hand.
 */
const sources = list(options({ code: longText, file: text })) as Read<ReadonlyArray<ScriptSource>>
/**
 * Differs from the content scripts above in that js holds sources, either code or a file, where
 * those have only paths. It also takes globs and the id of a world. Again one shape serves
 * registering and updating, with only the id demanded.
 */
const userScripts = list(
  options(
    {
      matches: texts,
      excludeMatches: texts,
      includeGlobs: texts,
      excludeGlobs: texts,
      js: sources,
      allFrames: flag,
      runAt: text,
      world: text,
      worldId: text,
    },
    { id: text },
  ),
)

/**
 * Combined with the tests below into 16 field names, from "hostContains" to "urlSuffix". Another
 * part here would add four fields at once.
 */
const URL_PARTS = ["host", "path", "query", "url"]
/**
 * These begin with a capital because they are appended to a part as they stand: "path" and
 * "Prefix" give "pathPrefix".
 */
const URL_TESTS = ["Contains", "Equals", "Prefix", "Suffix"]
/**
 * The generated names are unknown to the compiler, since Object.fromEntries yields plain string
 * keys, so the type is stated as UrlFilter here. An entry of ports is one number or a list of
 * numbers, as in [80, [1000, 1200]].
 */
const urlFilter: Read<UrlFilter> = options({
  ...Object.fromEntries(URL_PARTS.flatMap((part) => URL_TESTS.map((test) => [part + test, text]))),
  urlMatches: text,
  originAndPathMatches: text,
  schemes: texts,
  ports: list(either(integer, integers)),
})
/**
 * Conditions and actions must both be given, whereas id, priority and tags may be missing. The key
 * called conditions is a field of the rule and has nothing to do with the imported function of
 * that name. A picture is drawn, so it is read without the limit on length.
 */
const pageRules = list(
  options(
    { id: text, priority: integer, tags: texts },
    {
      conditions: list(options({ instanceType: text, pageUrl: urlFilter, css: texts, isBookmarked: flag })),
      actions: list(options({ picture: longText }, { instanceType: text })),
    },
  ),
)

/**
 * The shape of a single rule is kept with the rules themselves, so a new field of a rule is added
 * there and not in this table.
 */
const requestRules = list(requestRule)
/**
 * Already a whole argument list, so the table uses it without another tuple. Dynamic and session
 * rules are updated through the same shape, and either of its two lists may be left out.
 */
const rulesUpdate = tuple(options({ removeRuleIds: integers, addRules: requestRules }))
/**
 * Here maybe stands around the object, so the filter itself can be missing as well as the ruleIds
 * in it.
 */
const ruleFilter = tuple(maybe(conditions({ ruleIds: integers })))

/**
 * Spread or passed on by the four cookie functions that take details, so a field added here is
 * accepted by all of them. What must be given differs: a url for get and set, a url and a name for
 * remove, and nothing for getAll.
 */
const cookie = {
  name: text,
  domain: text,
  path: text,
  secure: flag,
  storeId: text,
  partitionKey: conditions({ topLevelSite: text, hasCrossSiteAncestor: flag }),
}
/**
 * Searching and erasing take the same query, so what a search finds can be erased with the same
 * object. That includes limit and orderBy, which aren't properties of a download but shape the
 * result.
 */
const download = {
  query: texts,
  startedBefore: text,
  startedAfter: text,
  endedBefore: text,
  endedAfter: text,
  totalBytesGreater: number,
  totalBytesLess: number,
  filenameRegex: text,
  urlRegex: text,
  finalUrlRegex: text,
  limit: integer,
  orderBy: texts,
  id: integer,
  url: text,
  finalUrl: text,
  filename: text,
  danger: text,
  mime: text,
  startTime: text,
  endTime: text,
  state: text,
  paused: flag,
  error: text,
  bytesReceived: number,
  totalBytes: number,
  fileSize: number,
  exists: flag,
}
/**
 * Asking for, checking and giving up permissions take the same single object.
 */
const rights = tuple(conditions({ permissions: texts, origins: texts }))
/**
 * "tabs.sendMessage" wraps this in maybe, but "tabs.connect" doesn't, so the latter has to be
 * given an object even when it names neither a frame nor a document.
 */
const receiver = options({ frameId: integer, documentId: text })
/**
 * First argument of "browsingData.remove", and the only one of the functions that remove a single
 * kind. Passing here doesn't mean that it can be done: excludeOrigins and the extension type are
 * read, then refused by browsing-data.ts with a message that says why.
 */
const cleared = conditions({
  since: number,
  origins: texts,
  excludeOrigins: texts,
  originTypes: conditions({ unprotectedWeb: flag, protectedWeb: flag, extension: flag }),
})
/**
 * A whole argument list with one object in it, for the two history functions that need just an
 * address. The many fields called url elsewhere are plain strings.
 */
const url = tuple(options({}, { url: text }))
/**
 * Takes a string such as "red" or a list such as [255, 0, 0, 255]. How many numbers there are and
 * how large they may be isn't checked here.
 */
const color = tuple(options({ tabId: integer }, { color: either(shown, list(number)) }))

/**
 * Pages and popups report with the same five values, which are told apart by position alone, so
 * their order has to match what is sent.
 */
const titled = tuple(text, text, text, number, flag)

/**
 * Gives many functions the same reader, to be spread into the table. The Name parameter keeps the
 * literal names, which Object.fromEntries would widen to string; without it and the cast,
 * FunctionName would accept any string. If a name is listed twice in the table, the later entry
 * wins.
 */
const like = <Name extends string, Values>(read: Read<Values>, names: ReadonlyArray<Name>) =>
  Object.fromEntries(names.map((name) => [name, read])) as Readonly<Record<Name, Read<Values>>>

/**
 * What each function takes, as the list of its arguments. No function runs with anything else, and one that isn't here can't be
 * called.
 */
const ARGUMENTS = {
  // What these are given changes nothing.
  ...like(list(anything), [
    "action.getUserSettings",
    "action.openPopup",
    "alarms.clearAll",
    "alarms.getAll",
    "bookmarks.create",
    "bookmarks.getRecent",
    "bookmarks.getTree",
    "bookmarks.move",
    "bookmarks.remove",
    "bookmarks.removeTree",
    "bookmarks.update",
    "browsingData.settings",
    "clipboard.readText",
    "commands.getAll",
    "contextMenus.removeAll",
    "cookies.getAllCookieStores",
    "declarativeNetRequest.getAvailableStaticRuleCount",
    "declarativeNetRequest.getEnabledRulesets",
    "downloads.setUiOptions",
    "downloads.showDefaultFolder",
    "history.deleteAll",
    "identity.clearAllCachedAuthTokens",
    "identity.getAccounts",
    "identity.getProfileUserInfo",
    "identity.removeCachedAuthToken",
    "management.getAll",
    "management.getSelf",
    "permissions.getAll",
    "runtime.openOptionsPage",
    "runtime.reload",
    "runtime.requestUpdateCheck",
    "runtime.started",
    "sessions.getDevices",
    "sidePanel.close",
    "sidePanel.getLayout",
    "sidePanel.getOptions",
    "sidePanel.getPanelBehavior",
    "tabs.getCurrent",
    "tabs.getZoomSettings",
    "topSites.get",
    "userScripts.getWorldConfigurations",
    "views.places",
    "webRequest.handlerBehaviorChanged",
  ]),
  ...like(tuple(maybe(ofTab)), [
    "action.getBadgeBackgroundColor",
    "action.getBadgeText",
    "action.getBadgeTextColor",
    "action.getPopup",
    "action.getTitle",
  ]),
  ...like(tuple(maybe(integer)), [
    "action.disable",
    "action.enable",
    "action.isEnabled",
    "tabs.detectLanguage",
    "tabs.discard",
    "tabs.getZoom",
    "tabs.goBack",
    "tabs.goForward",
  ]),
  "action.setBadgeBackgroundColor": color,
  "action.setBadgeText": tuple(options({ tabId: integer, text: shown })),
  "action.setBadgeTextColor": color,
  "action.setIcon": tuple(options({ tabId: integer, path: either(text, table(text)), picture: longText })),
  "action.setPopup": tuple(options({ tabId: integer, popup: text })),
  "action.setTitle": tuple(options({ tabId: integer, title: shown })),
  "alarms.clear": tuple(maybe(text)),
  "alarms.create": tuple(
    maybe(text),
    options({ when: number, delayInMinutes: number, periodInMinutes: number, persistAcrossSessions: flag }),
  ),
  "alarms.get": tuple(maybe(text)),
  "bookmarks.get": tuple(either(text, texts)),
  "bookmarks.getChildren": tuple(text),
  "bookmarks.getSubTree": tuple(text),
  "bookmarks.search": tuple(either(text, conditions({ query: text, title: text, url: text }))),
  "browsingData.remove": tuple(cleared, table(flag)),
  ...like(tuple(cleared), [
    "browsingData.removeAppcache",
    "browsingData.removeCache",
    "browsingData.removeCacheStorage",
    "browsingData.removeCookies",
    "browsingData.removeDownloads",
    "browsingData.removeFileSystems",
    "browsingData.removeFormData",
    "browsingData.removeHistory",
    "browsingData.removeIndexedDB",
    "browsingData.removeLocalStorage",
    "browsingData.removePasswords",
    "browsingData.removePluginData",
    "browsingData.removeServerBoundCertificates",
    "browsingData.removeServiceWorkers",
    "browsingData.removeWebSQL",
  ]),
  "clipboard.writeText": tuple(longText),
  "console.log": tuple(
    oneOf("worker", "page", "content-script"),
    list(tuple(oneOf("debug", "info", "warning", "error"), longText, text, number)),
  ),
  "contextMenus.create": tuple(options(menuItem, { id: menuId })),
  "contextMenus.remove": tuple(menuId),
  "contextMenus.update": tuple(menuId, options(menuItem)),
  "cookies.get": tuple(conditions(cookie, { url: text })),
  "cookies.getAll": tuple(maybe(conditions({ ...cookie, url: text, session: flag }))),
  "cookies.remove": tuple(conditions(cookie, { url: text, name: text })),
  "cookies.set": tuple(
    options(
      {
        ...cookie,
        value: text,
        httpOnly: flag,
        expirationDate: number,
        sameSite: oneOf("unspecified", "no_restriction", "lax", "strict"),
      },
      { url: text },
    ),
  ),
  "declarativeContent.addRules": tuple(pageRules),
  "declarativeContent.getRules": tuple(maybe(texts)),
  "declarativeContent.removeRules": tuple(maybe(texts)),
  "declarativeNetRequest.getDisabledRuleIds": tuple(options({}, { rulesetId: text })),
  "declarativeNetRequest.getDynamicRules": ruleFilter,
  "declarativeNetRequest.getMatchedRules": tuple(maybe(conditions({ tabId: integer, minTimeStamp: number }))),
  "declarativeNetRequest.getSessionRules": ruleFilter,
  "declarativeNetRequest.isRegexSupported": tuple(
    list(options({ isCaseSensitive: flag, requireCapturing: flag }, { regex: text })),
  ),
  "declarativeNetRequest.setExtensionActionOptions": tuple(
    options({ displayActionCountAsBadgeText: flag, tabUpdate: options({}, { tabId: integer, increment: integer }) }),
  ),
  "declarativeNetRequest.testMatchOutcome": tuple(
    options(
      { method: text, initiator: text, tabId: integer, responseHeaders: table(texts) },
      { url: text, type: text },
    ),
  ),
  "declarativeNetRequest.updateDynamicRules": rulesUpdate,
  "declarativeNetRequest.updateEnabledRulesets": tuple(options({ enableRulesetIds: texts, disableRulesetIds: texts })),
  "declarativeNetRequest.updateSessionRules": rulesUpdate,
  "declarativeNetRequest.updateStaticRules": tuple(
    options({ disableRuleIds: integers, enableRuleIds: integers }, { rulesetId: text }),
  ),
  "downloads.download": tuple(
    options({ filename: text, method: text, headers: list(object), body: longText }, { url: longText }),
  ),
  "downloads.erase": tuple(conditions(download)),
  "downloads.search": tuple(maybe(conditions(download))),
  ...like(tuple(integer), [
    "downloads.cancel",
    "downloads.open",
    "downloads.pause",
    "downloads.removeFile",
    "downloads.resume",
    "downloads.show",
  ]),
  "events.listen": texts,
  "favicon.read": tuple(text),
  // Chromium itself looks at these.
  ...like(list(anything), [
    "fontSettings.getDefaultFixedFontSize",
    "fontSettings.getDefaultFontSize",
    "fontSettings.getFont",
    "fontSettings.getFontList",
    "fontSettings.getMinimumFontSize",
  ]),
  "history.addUrl": tuple(options({ title: shown }, { url: text })),
  "history.deleteRange": tuple(conditions({}, { startTime: number, endTime: number })),
  "history.deleteUrl": url,
  "history.getVisits": url,
  "history.search": tuple(conditions({ text: shown, startTime: number, endTime: number, maxResults: integer })),
  "i18n.detectLanguage": tuple(text),
  "identity.launchWebAuthFlow": tuple(
    options(
      { interactive: flag, timeoutMsForNonInteractive: integer, abortOnLoadForNonInteractive: flag },
      { url: text },
    ),
  ),
  "management.get": tuple(text),
  "native.run": tuple(text, list(anything)),
  "page.close": tuple(text),
  "page.load": tuple(text, text),
  "page.moved": tuple(text, text, longText, flag),
  "page.send": tuple(
    text,
    options(
      {},
      {
        url: text,
        isForNewTab: flag,
        encoding: text,
        charset: text,
        fields: list(options({ file: options({}, { name: text, type: text }) }, { name: longText, value: longText })),
      },
    ),
  ),
  "page.step": tuple(text, integer),
  "page.titled": titled,
  "permissions.contains": rights,
  "permissions.remove": rights,
  "permissions.request": rights,
  "popup.close": tuple(text),
  "popup.resized": tuple(text, number, number),
  "popup.titled": titled,
  "ports.close": tuple(text),
  "ports.post": tuple(text, anything, maybe(flag)),
  ...like(tuple(text, object), ["privacy.get", "privacy.set", "proxy.get", "proxy.set"]),
  "runtime.connect": tuple(text, text),
  "runtime.connectFromPage": tuple(text, text),
  "runtime.connectToOther": tuple(text, text, text),
  "runtime.sendFromPage": tuple(anything),
  "runtime.sendMessage": tuple(anything, maybe(flag)),
  "runtime.sendToFrames": tuple(anything),
  "runtime.sendToOther": tuple(text, anything),
  "runtime.setUninstallURL": tuple(text),
  "scripting.executeScript": tuple(
    options({ func: longText, args: list(anything), files: texts, world: text, injectImmediately: flag }, { target }),
  ),
  "scripting.getRegisteredContentScripts": tuple(maybe(ids)),
  "scripting.insertCSS": tuple(styling),
  "scripting.registerContentScripts": tuple(contentScripts),
  "scripting.removeCSS": tuple(styling),
  "scripting.unregisterContentScripts": tuple(maybe(ids)),
  "scripting.updateContentScripts": tuple(contentScripts),
  "search.query": tuple(
    options({ disposition: oneOf("CURRENT_TAB", "NEW_TAB", "NEW_WINDOW"), tabId: integer }, { text }),
  ),
  "session.fetch": tuple(
    options(
      { body: longText },
      {
        url: text,
        method: text,
        headers: table(text),
        credentials: oneOf("omit", "same-origin", "include"),
        redirect: oneOf("follow", "error", "manual"),
      },
    ),
  ),
  "sessions.getRecentlyClosed": tuple(maybe(options({ maxResults: integer }))),
  "sessions.restore": tuple(maybe(text)),
  "sidePanel.open": tuple(options({ windowId: integer, tabId: integer })),
  "sidePanel.setOptions": tuple(options({ tabId: integer, path: text, enabled: flag })),
  "sidePanel.setPanelBehavior": tuple(options({ openPanelOnActionClick: flag })),
  "storage.changed": tuple(object, text),
  "storage.run": tuple(text, text, list(anything)),
  "storage.setAccess": tuple(text, text),
  "tabGroups.get": tuple(integer),
  "tabGroups.move": tuple(integer, place),
  "tabGroups.query": tuple(maybe(conditions({ ...group, shared: flag, windowId: integer }))),
  "tabGroups.update": tuple(integer, options(group)),
  "tabs.captureVisibleTab": tuple(maybe(integer), maybe(options({ format: text, quality: integer }))),
  "tabs.connect": tuple(text, text, integer, receiver),
  "tabs.create": tuple(maybe(options({ ...changedTab, index: integer, windowId: integer }))),
  "tabs.duplicate": tuple(integer),
  "tabs.get": tuple(integer),
  "tabs.group": tuple(
    options({ groupId: integer, createProperties: options({ windowId: integer }) }, { tabIds: tabs }),
  ),
  "tabs.highlight": tuple(options({ windowId: integer }, { tabs })),
  "tabs.move": tuple(tabs, place),
  "tabs.query": tuple(
    maybe(
      conditions({
        active: flag,
        highlighted: flag,
        audible: flag,
        muted: flag,
        pinned: flag,
        currentWindow: flag,
        lastFocusedWindow: flag,
        windowId: integer,
        windowType: text,
        index: integer,
        status: text,
        title: text,
        url: either(text, texts),
        groupId: integer,
        discarded: flag,
        frozen: flag,
        autoDiscardable: flag,
        splitViewId: integer,
      }),
    ),
  ),
  "tabs.reload": tuple(maybe(integer), maybe(options({ bypassCache: flag }))),
  "tabs.remove": tuple(tabs),
  "tabs.sendMessage": tuple(integer, anything, maybe(receiver)),
  "tabs.setZoom": tuple(maybe(integer), number),
  "tabs.setZoomSettings": tuple(maybe(integer), options({ mode: text, scope: text })),
  "tabs.ungroup": tuple(tabs),
  "tabs.update": tuple(maybe(integer), options(changedTab)),
  "userScripts.configureWorld": tuple(options({ worldId: text, csp: text, messaging: flag })),
  "userScripts.execute": tuple(
    options({ world: text, worldId: text, injectImmediately: flag }, { target, js: sources }),
  ),
  "userScripts.getScripts": tuple(maybe(ids)),
  "userScripts.register": tuple(userScripts),
  "userScripts.resetWorldConfiguration": tuple(maybe(text)),
  "userScripts.unregister": tuple(maybe(ids)),
  "userScripts.update": tuple(userScripts),
  "webNavigation.getAllFrames": tuple(options({}, { tabId: integer })),
  "webNavigation.getFrame": tuple(options({ tabId: integer, frameId: integer })),
  "webRequest.listen": tuple(
    list(
      options(
        {},
        {
          event: text,
          filter: options({ types: texts, tabId: integer, windowId: integer }, { urls: texts }),
          extra: texts,
        },
      ),
    ),
  ),
  "windows.create": tuple(maybe(options({ url: either(text, texts), tabId: integer, incognito: flag, type: text }))),
  "windows.get": tuple(integer, maybe(windowDetails)),
  "windows.getAll": tuple(maybe(windowDetails)),
  "windows.getCurrent": tuple(maybe(windowDetails)),
  "windows.getLastFocused": tuple(maybe(windowDetails)),
  "windows.remove": tuple(integer),
  "windows.update": tuple(
    integer,
    options({
      focused: flag,
      state: oneOf("normal", "minimized", "maximized", "fullscreen"),
      left: integer,
      top: integer,
      width: integer,
      height: integer,
    }),
  ),
}

/**
 * Follows from the table, so a function becomes known to the compiler by getting an entry there.
 */
export type FunctionName = keyof typeof ARGUMENTS
/**
 * The type of the whole argument list as its reader yields it, for code that wants to stay in step
 * with the table.
 */
export type ArgumentsOf<Name extends FunctionName> = Shaped<(typeof ARGUMENTS)[Name]>

/**
 * Looks at the table's own keys only. With the in operator, names such as "toString" would be
 * found on the prototype, and argumentsOf would then run an inherited method as a reader.
 */
export const isFunctionName = (name: string): name is FunctionName => Object.hasOwn(ARGUMENTS, name)

/** Fails as Chromium does for what a function doesn't take. */
export const argumentsOf = (name: FunctionName, given: ReadonlyArray<unknown>): ReadonlyArray<unknown> => {
  // Each entry yields a list of its own type. The wider type lets them be called in one way, at
  // the cost that the result is a list of unknown values.
  const read: Read<ReadonlyArray<unknown>> = ARGUMENTS[name]
  // The arguments are tried as they were given first, so a complete call is never shifted.
  try {
    // The word passed along is the place where reading starts, for use in error messages.
    return read(given, "arguments")
  } catch (cause) {
    // "tabs.reload({ bypassCache: true })" fails above, as an object isn't a tab's id. Read again
    // as [undefined, { bypassCache: true }], it fits. This moves the arguments by one place only,
    // and helps only where the first reader accepts undefined.
    try {
      // What comes first may be optional and left out, as in `tabs.update({ url })`.
      return read([undefined, ...given], "arguments")
    } catch {
      // Reports the first failure and drops the second, which would speak of arguments that the
      // extension didn't pass in those places.
      throw new TypeError(`Error in invocation of ${name}: ${(cause as Error).message}`)
    }
  }
}
