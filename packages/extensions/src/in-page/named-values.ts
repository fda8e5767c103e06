/** The values that Chromium has names for, such as `chrome.tabGroups.Color.BLUE`. */
const VALUES: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  bookmarks: {
    BookmarkTreeNodeUnmodifiable: "managed",
    FolderType: "bookmarks-bar managed mobile other",
  },
  contextMenus: {
    ContextType:
      "action all audio browser_action editable frame image launcher link page page_action selection tab video",
    ItemType: "checkbox normal radio separator",
  },
  cookies: {
    OnChangedCause: "evicted expired expired_overwrite explicit overwrite",
    SameSiteStatus: "lax no_restriction strict unspecified",
  },
  declarativeNetRequest: {
    DomainType: "firstParty thirdParty",
    HeaderOperation: "append remove set",
    RequestMethod: "connect delete get head options other patch post put",
    ResourceType:
      "csp_report font image main_frame media object other ping script stylesheet sub_frame webbundle websocket webtransport xmlhttprequest",
    RuleActionType: "allow allowAllRequests block modifyHeaders redirect upgradeScheme",
    RuleConditionKeys:
      "domains domainType excludedDomains excludedInitiatorDomains excludedRequestDomains excludedRequestMethods excludedResourceTypes excludedResponseHeaders excludedTabIds excludedTopDomains initiatorDomains isUrlFilterCaseSensitive regexFilter requestDomains requestMethods resourceTypes responseHeaders tabIds topDomains urlFilter",
    UnsupportedRegexReason: "memoryLimitExceeded syntaxError",
  },
  downloads: {
    DangerType:
      "accepted accountCompromise allowlistedByPolicy asyncLocalPasswordScanning asyncScanning blockedScanFailed blockedTooLarge content deepScannedFailed deepScannedOpenedDangerous deepScannedSafe file forceSaveToGdrive forceSaveToOnedrive host passwordProtected promptForLocalPasswordScanning promptForScanning safe sensitiveContentBlock sensitiveContentWarning uncommon unwanted url",
    FilenameConflictAction: "overwrite prompt uniquify",
    HttpMethod: "GET POST",
    InterruptReason:
      "CRASH FILE_ACCESS_DENIED FILE_BLOCKED FILE_FAILED FILE_HASH_MISMATCH FILE_NAME_TOO_LONG FILE_NO_SPACE FILE_SAME_AS_SOURCE FILE_SECURITY_CHECK_FAILED FILE_TOO_LARGE FILE_TOO_SHORT FILE_TRANSIENT_ERROR FILE_VIRUS_INFECTED NETWORK_DISCONNECTED NETWORK_FAILED NETWORK_INVALID_REQUEST NETWORK_SERVER_DOWN NETWORK_TIMEOUT SERVER_BAD_CONTENT SERVER_CERT_PROBLEM SERVER_CONTENT_LENGTH_MISMATCH SERVER_CROSS_ORIGIN_REDIRECT SERVER_FAILED SERVER_FORBIDDEN SERVER_NO_RANGE SERVER_UNAUTHORIZED SERVER_UNREACHABLE USER_CANCELED USER_SHUTDOWN",
    State: "complete interrupted in_progress",
  },
  extension: {
    ViewType: "popup tab",
  },
  history: {
    TransitionType:
      "auto_bookmark auto_subframe auto_toplevel form_submit generated keyword keyword_generated link manual_subframe reload typed",
  },
  idle: {
    IdleState: "active idle locked",
  },
  identity: {
    AccountStatus: "ANY SYNC",
  },
  management: {
    ExtensionDisabledReason: "permissions_increase unknown",
    ExtensionInstallType: "admin development normal other sideload",
    ExtensionType: "extension hosted_app legacy_packaged_app login_screen_extension packaged_app theme",
    LaunchType: "OPEN_AS_PINNED_TAB OPEN_AS_REGULAR_TAB OPEN_AS_WINDOW OPEN_FULL_SCREEN",
  },
  notifications: {
    PermissionLevel: "denied granted",
    TemplateType: "basic image list progress",
  },
  runtime: {
    ContextType: "BACKGROUND DEVELOPER_TOOLS OFFSCREEN_DOCUMENT POPUP SIDE_PANEL TAB",
    OnInstalledReason: "chrome_update install shared_module_update update",
    OnRestartRequiredReason: "app_update os_update periodic",
    PlatformArch: "arm arm64 mips mips64 ppc64 riscv64 x86-32 x86-64",
    PlatformNaclArch: "arm mips mips64 ppc64 x86-32 x86-64",
    PlatformOs: "android cros linux mac openbsd win",
    RequestUpdateCheckStatus: "no_update throttled update_available",
  },
  scripting: {
    ExecutionWorld: "ISOLATED MAIN",
    StyleOrigin: "AUTHOR USER",
  },
  search: {
    Disposition: "CURRENT_TAB NEW_TAB NEW_WINDOW",
  },
  sidePanel: {
    Side: "left right",
  },
  storage: {
    AccessLevel: "TRUSTED_AND_UNTRUSTED_CONTEXTS TRUSTED_CONTEXTS",
  },
  tabGroups: {
    Color: "blue cyan green grey orange pink purple red yellow",
  },
  tabs: {
    MutedInfoReason: "capture extension user",
    TabStatus: "complete loading unloaded",
    WindowType: "app custom-tab devtools normal panel popup",
    ZoomSettingsMode: "automatic disabled manual",
    ZoomSettingsScope: "per-origin per-tab",
  },
  webNavigation: {
    TransitionQualifier: "client_redirect forward_back from_address_bar server_redirect",
    TransitionType:
      "auto_bookmark auto_subframe form_submit generated keyword keyword_generated link manual_subframe reload start_page typed",
  },
  userScripts: {
    ExecutionWorld: "MAIN USER_SCRIPT",
  },
  webRequest: {
    IgnoredActionType: "auth_credentials redirect request_headers response_headers",
    OnAuthRequiredOptions: "asyncBlocking blocking extraHeaders responseHeaders",
    OnBeforeRedirectOptions: "extraHeaders responseHeaders",
    OnBeforeRequestOptions: "blocking extraHeaders requestBody",
    OnBeforeSendHeadersOptions: "blocking extraHeaders requestHeaders",
    OnCompletedOptions: "extraHeaders responseHeaders",
    OnErrorOccurredOptions: "extraHeaders",
    OnHeadersReceivedOptions: "blocking extraHeaders responseHeaders securityInfo securityInfoRawDer",
    OnResponseStartedOptions: "extraHeaders responseHeaders",
    OnSendHeadersOptions: "extraHeaders requestHeaders",
    ResourceType:
      "csp_report font image main_frame media object other ping script stylesheet sub_frame webbundle websocket xmlhttprequest",
  },
  windows: {
    CreateType: "normal panel popup",
    WindowState: "fullscreen locked-fullscreen maximized minimized normal",
    WindowType: "app custom-tab devtools normal panel popup",
  },
}

/**
 * Turns a value into the key it is listed under. An underscore goes in wherever a small letter
 * meets a capital, hyphens become underscores, and only then is all put in capitals: done sooner,
 * that would wipe out the word borders that the first step looks for. So
 * "asyncLocalPasswordScanning" gives ASYNC_LOCAL_PASSWORD_SCANNING, "x86-32" gives X86_32,
 * "main_frame" gives MAIN_FRAME, and "CRASH" stays as it is. A digit is no border, so "mips64"
 * gives MIPS64.
 */
const nameOf = (value: string): string =>
  value
    .replace(/([a-z])([A-Z])/g, "$1_$2")
    .replaceAll("-", "_")
    .toUpperCase()

/**
 * Builds the enum objects of one namespace from the table, with nameOf for the keys and the
 * untouched value beside each: "tabGroups" gives { Color: { BLUE: "blue", CYAN: "cyan", … } }. A
 * namespace without an entry gives an empty object, so callers can spread the result without a
 * check. The lists are split at single spaces, so a doubled space in the table would add an entry
 * with an empty key. Two values that differ only in hyphen and underscore would share a key, and
 * the later would win. The objects are new at each call, so a page that changes them doesn't
 * change the table.
 */
export const namedValues = (space: string): object =>
  Object.fromEntries(
    Object.entries(VALUES[space] ?? {}).map(([name, values]) => [
      name,
      Object.fromEntries(values.split(" ").map((value) => [nameOf(value), value])),
    ]),
  )
