interface Namespace {
  /** It exists for extensions with one of these permissions, or for all. */
  readonly needs?: ReadonlyArray<string>
  readonly functions: string
  readonly events?: string
  /** Nothing of what they tell of happens here. An extension that listens is told so. */
  readonly missingEvents?: string
  /** Members with `get` and `set`, by their paths. */
  readonly settings?: string
  readonly constants?: Readonly<Record<string, unknown>>
}

export const words = (text: string | undefined): ReadonlyArray<string> => (text ? text.split(" ") : [])

const RULES = ["declarativeNetRequest", "declarativeNetRequestWithHostAccess"]

/**
 * What our own script offers in place of Chromium, which has neither tabs nor profiles to offer. A namespace that is missing
 * here is missing for extensions too: many look for one, and do without.
 */
export const API: Readonly<Record<string, Namespace>> = {
  tabs: {
    functions:
      "captureVisibleTab create detectLanguage discard duplicate get getCurrent getZoom getZoomSettings goBack goForward group highlight move query reload remove sendMessage setZoom setZoomSettings ungroup update",
    events:
      "onActivated onAttached onCreated onDetached onHighlighted onMoved onRemoved onReplaced onUpdated onZoomChange",
    constants: {
      TAB_ID_NONE: -1,
      TAB_INDEX_NONE: -1,
      SPLIT_VIEW_ID_NONE: -1,
      MAX_CAPTURE_VISIBLE_TAB_CALLS_PER_SECOND: 2,
    },
  },
  windows: {
    functions: "create get getAll getCurrent getLastFocused remove update",
    events: "onBoundsChanged onCreated onFocusChanged onRemoved",
    constants: { WINDOW_ID_NONE: -1, WINDOW_ID_CURRENT: -2 },
  },
  tabGroups: {
    needs: ["tabGroups"],
    functions: "get move query update",
    events: "onCreated onMoved onRemoved onUpdated",
    constants: { TAB_GROUP_ID_NONE: -1 },
  },
  action: {
    functions:
      "disable enable getBadgeBackgroundColor getBadgeText getBadgeTextColor getPopup getTitle getUserSettings isEnabled openPopup setBadgeBackgroundColor setBadgeText setBadgeTextColor setIcon setPopup setTitle",
    events: "onClicked onUserSettingsChanged",
  },
  scripting: {
    needs: ["scripting"],
    functions:
      "executeScript getRegisteredContentScripts insertCSS registerContentScripts removeCSS unregisterContentScripts updateContentScripts",
  },
  userScripts: {
    needs: ["userScripts"],
    functions:
      "configureWorld execute getScripts getWorldConfigurations register resetWorldConfiguration unregister update",
  },
  contextMenus: {
    needs: ["contextMenus"],
    functions: "remove removeAll update",
    events: "onClicked",
    constants: {
      ACTION_MENU_TOP_LEVEL_LIMIT: 6,
    },
  },
  commands: { functions: "getAll", events: "onCommand" },
  cookies: {
    needs: ["cookies"],
    functions: "get getAll getAllCookieStores remove set",
    events: "onChanged",
  },
  webNavigation: {
    needs: ["webNavigation"],
    functions: "getAllFrames getFrame",
    events:
      "onBeforeNavigate onCommitted onCompleted onCreatedNavigationTarget onDOMContentLoaded onErrorOccurred onHistoryStateUpdated onReferenceFragmentUpdated onTabReplaced",
  },
  sidePanel: {
    needs: ["sidePanel"],
    functions: "close getLayout getOptions getPanelBehavior open setOptions setPanelBehavior",
    events: "onClosed onOpened",
  },
  permissions: {
    functions: "addHostAccessRequest contains getAll remove removeHostAccessRequest request",
    events: "onAdded onRemoved",
  },
  alarms: { needs: ["alarms"], functions: "clear clearAll create get getAll", events: "onAlarm" },
  declarativeContent: { needs: ["declarativeContent"], functions: "" },
  declarativeNetRequest: {
    needs: RULES,
    functions:
      "getAvailableStaticRuleCount getDisabledRuleIds getDynamicRules getEnabledRulesets getMatchedRules getSessionRules isRegexSupported setExtensionActionOptions testMatchOutcome updateDynamicRules updateEnabledRulesets updateSessionRules updateStaticRules",
    events: "onRuleMatchedDebug",
    constants: {
      DYNAMIC_RULESET_ID: "_dynamic",
      SESSION_RULESET_ID: "_session",
      GUARANTEED_MINIMUM_STATIC_RULES: 30_000,
      GETMATCHEDRULES_QUOTA_INTERVAL: 10,
      MAX_GETMATCHEDRULES_CALLS_PER_INTERVAL: 20,
      MAX_NUMBER_OF_DYNAMIC_AND_SESSION_RULES: 5_000,
      MAX_NUMBER_OF_DYNAMIC_RULES: 30_000,
      MAX_NUMBER_OF_ENABLED_STATIC_RULESETS: 50,
      MAX_NUMBER_OF_REGEX_RULES: 1_000,
      MAX_NUMBER_OF_SESSION_RULES: 5_000,
      MAX_NUMBER_OF_STATIC_RULESETS: 100,
      MAX_NUMBER_OF_UNSAFE_DYNAMIC_RULES: 5_000,
      MAX_NUMBER_OF_UNSAFE_SESSION_RULES: 5_000,
    },
  },
  downloads: {
    needs: ["downloads"],
    functions: "cancel download erase open pause removeFile resume search setUiOptions show showDefaultFolder",
    events: "onChanged onCreated onErased",
    missingEvents: "onDeterminingFilename",
  },
  history: {
    needs: ["history"],
    functions: "addUrl deleteAll deleteRange deleteUrl getVisits search",
    events: "onVisitRemoved onVisited",
  },
  sessions: {
    needs: ["sessions"],
    functions: "getDevices getRecentlyClosed restore",
    events: "onChanged",
    constants: { MAX_SESSION_RESULTS: 25 },
  },
  topSites: { needs: ["topSites"], functions: "get" },
  search: {
    needs: ["search"],
    functions: "query",
  },
  bookmarks: {
    needs: ["bookmarks"],
    functions: "create get getChildren getRecent getSubTree getTree move remove removeTree search update",
    missingEvents: "onChanged onChildrenReordered onCreated onImportBegan onImportEnded onMoved onRemoved",
    constants: { ROOT_NODE_ID: "0" },
  },
  identity: {
    needs: ["identity"],
    functions:
      "clearAllCachedAuthTokens getAccounts getAuthToken getProfileUserInfo launchWebAuthFlow removeCachedAuthToken",
    missingEvents: "onSignInChanged",
  },
  management: {
    functions:
      "get getAll getPermissionWarningsById getPermissionWarningsByManifest getSelf launchApp setEnabled uninstall uninstallSelf",
    missingEvents: "onDisabled onEnabled onInstalled onUninstalled",
  },
  browsingData: {
    needs: ["browsingData"],
    functions:
      "remove removeAppcache removeCache removeCacheStorage removeCookies removeDownloads removeFileSystems removeFormData removeHistory removeIndexedDB removeLocalStorage removePasswords removePluginData removeServiceWorkers removeWebSQL settings",
  },
  fontSettings: {
    needs: ["fontSettings"],
    functions:
      "clearDefaultFixedFontSize clearDefaultFontSize clearFont clearMinimumFontSize getDefaultFixedFontSize getDefaultFontSize getFont getFontList getMinimumFontSize setDefaultFixedFontSize setDefaultFontSize setFont setMinimumFontSize",
    events: "onDefaultFixedFontSizeChanged onDefaultFontSizeChanged onFontChanged onMinimumFontSizeChanged",
  },
  privacy: {
    needs: ["privacy"],
    functions: "",
    settings:
      "network.networkPredictionEnabled network.webRTCIPHandlingPolicy services.alternateErrorPagesEnabled services.autofillAddressEnabled services.autofillCreditCardEnabled services.passwordSavingEnabled services.safeBrowsingEnabled services.safeBrowsingExtendedReportingEnabled services.searchSuggestEnabled services.spellingServiceEnabled services.translationServiceEnabled websites.adMeasurementEnabled websites.doNotTrackEnabled websites.fledgeEnabled websites.hyperlinkAuditingEnabled websites.protectedContentEnabled websites.referrersEnabled websites.relatedWebsiteSetsEnabled websites.thirdPartyCookiesAllowed websites.topicsEnabled",
  },
  proxy: { needs: ["proxy"], functions: "", events: "onProxyError", settings: "settings" },
  webRequest: {
    needs: ["webRequest"],
    functions: "handlerBehaviorChanged",
    missingEvents: "onActionIgnored",
    constants: {
      MAX_HANDLER_BEHAVIOR_CHANGED_CALLS_PER_10_MINUTES: 20,
    },
  },
}

interface NativeFunctions extends Pick<Namespace, "needs" | "functions" | "missingEvents"> {
  readonly space: string
}

/** What Chromium itself does for extensions. Their pages in frames of web pages have the worker call it. */
export const NATIVE: ReadonlyArray<NativeFunctions> = [
  { space: "extension", functions: "isAllowedFileSchemeAccess isAllowedIncognitoAccess" },
  {
    space: "idle",
    needs: ["idle"],
    functions: "queryState setDetectionInterval",
    missingEvents: "onStateChanged",
  },
  {
    space: "notifications",
    needs: ["notifications"],
    functions: "clear create getAll getPermissionLevel update",
    missingEvents: "onButtonClicked onClicked onClosed onPermissionLevelChanged onShowSettings",
  },
  { space: "offscreen", needs: ["offscreen"], functions: "closeDocument createDocument hasDocument" },
  { space: "power", needs: ["power"], functions: "releaseKeepAwake reportActivity requestKeepAwake" },
  {
    space: "runtime",
    functions: "getContexts getPlatformInfo",
    missingEvents: "onBrowserUpdateAvailable onEnabled onRestartRequired onSuspend onSuspendCanceled",
  },
  { space: "runtime", needs: ["nativeMessaging"], functions: "sendNativeMessage" },
  { space: "system.cpu", needs: ["system.cpu"], functions: "getInfo" },
  { space: "system.display", needs: ["system.display"], functions: "getInfo" },
  { space: "system.memory", needs: ["system.memory"], functions: "getInfo" },
  { space: "system.storage", needs: ["system.storage"], functions: "getInfo" },
  { space: "tts", needs: ["tts"], functions: "getVoices isSpeaking pause resume speak stop" },
]
