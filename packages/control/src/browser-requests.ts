/*
 * Declares the requests about tabs, groups and actions, and those about sites, extensions,
 * downloads, mods and boosts, as typed RPC definitions. Each one names its payload fields, what it
 * answers with and how it fails; nothing is carried out here. Fields that several requests share
 * are defined once and reused by name, and texts beside the fields tell a caller what to send. The
 * request names are also the keys under which catalogue.ts describes them.
 */
import {
  ActionId,
  Boost,
  BoostColors,
  BoostFont,
  BoostTint,
  BrowserState,
  GroupColor,
  GroupId,
  InstalledMod,
  ModManifest,
  PermissionSetting,
  SitePermission,
  TabGroup,
  TabId,
  TabZone,
  ZoomDirection,
} from "@ferrune/protocol"
import { Schema, SchemaGetter } from "effect"
import * as Rpc from "effect/rpc/Rpc"
import { ControlError } from "./control-error.ts"
import { extension, optional, site, tab, timeout, told } from "./fields.ts"
import { AgentAction, AgentDownload, ExtensionLog, ExtensionLogLevel, ExtensionPopup, PageStatus } from "./results.ts"

/**
 * Named so that the shorthand property in each definition picks it up. All requests here fail with
 * this one error type, so a caller can handle failures in one way.
 */
const error = ControlError
/**
 * Any string passes, since a URL, a host and search words are all welcome. Telling them apart is
 * left to whatever handles tab_open and tab_navigate.
 */
const address = told(Schema.String, "URL, host or search text")
/** Alone among all records it takes no key that it doesn't know. */
const manifest = Schema.Unknown.pipe(
  Schema.decodeTo(ModManifest, {
    decode: SchemaGetter.transform((sent) => sent as ModManifest),
    encode: SchemaGetter.transform((own): unknown => own),
  }),
)
/**
 * For requests that act on a group that must exist already. The optional group of tab_open is
 * written out there instead, because leaving it away has to stay possible.
 */
const group = told(GroupId, "Group id, from group_create or state")

/**
 * The const assertion keeps this a tuple in which each definition has its own literal name and
 * types; as a plain array they would blur into one union. A definition without a success schema
 * answers with no value. For watch, which is a stream, the schema describes each item and not one
 * final answer. In tab_move a missing index means the end of the section, and Schema.Int refuses
 * an infinite number, so the end can't be asked for in the way the store's own actions do it.
 */
export const TAB_REQUESTS = [
  Rpc.make("state", { payload: {}, success: BrowserState, error }),
  Rpc.make("watch", { payload: {}, success: BrowserState, error, stream: true }),
  Rpc.make("tab_open", {
    payload: {
      url: address,
      background: optional(Schema.Boolean, "Open without switching the user to it"),
      zone: optional(TabZone, "Sidebar section, default Today"),
      group: optional(GroupId, "Put the tab in this group, an id from group_create"),
    },
    success: PageStatus,
    error,
  }),
  Rpc.make("tab_select", { payload: { tab: told(TabId, "Tab id") }, success: PageStatus, error }),
  Rpc.make("tab_close", { payload: { tab }, error }),
  Rpc.make("tab_navigate", { payload: { tab, url: address, timeout }, success: PageStatus, error }),
  Rpc.make("tab_history", {
    payload: {
      tab,
      go: told(
        Schema.Literals(["back", "forward", "reload", "reload-ignoring-cache"]),
        "Where to go: back, forward, reload, or reload-ignoring-cache",
      ),
      timeout,
    },
    success: PageStatus,
    error,
  }),
  Rpc.make("tab_move", {
    payload: {
      tab,
      zone: told(TabZone, "Sidebar section to move it to"),
      index: optional(Schema.Int, "Position in that section, default the end"),
    },
    error,
  }),
  Rpc.make("group_create", {
    payload: {
      name: told(Schema.String, "The group's name, shown in the sidebar"),
      color: Schema.optionalKey(GroupColor),
      tabs: optional(Schema.Array(TabId), "Tabs to put in it"),
    },
    success: TabGroup,
    error,
  }),
  Rpc.make("group_add", { payload: { group, tabs: told(Schema.Array(TabId), "Tabs to put in it") }, error }),
  Rpc.make("group_ungroup", { payload: { tabs: told(Schema.Array(TabId), "Tabs to take out") }, error }),
  Rpc.make("group_close", { payload: { group: told(GroupId, "Group id") }, error }),
  Rpc.make("action_list", { payload: {}, success: Schema.Array(AgentAction), error }),
  Rpc.make("action_run", { payload: { id: told(ActionId, "Which action") }, error }),
] as const

/**
 * Permission, mute, zoom and clearing data take a tab, while boosts are kept by site and need no
 * open tab. An opened popup is closed by its tab id and not by the extension's id. In
 * extension_logs the since value is exclusive: a caller that has read up to seq 41 sends 41 and
 * gets 42 onwards. The optional fields of boost_save matter by their absence, because only those
 * that are sent replace what the boost has.
 */
export const SITE_REQUESTS = [
  Rpc.make("site_permission", {
    payload: {
      tab,
      permission: told(SitePermission, "Which permission"),
      setting: told(PermissionSetting, "Ask resets it"),
    },
    error,
  }),
  Rpc.make("site_mute", { payload: { tab, muted: told(Schema.Boolean, "false unmutes") }, error }),
  Rpc.make("site_zoom", { payload: { tab, direction: told(ZoomDirection, "Reset goes back to 100%") }, error }),
  Rpc.make("site_clear_data", { payload: { tab }, error }),
  Rpc.make("extension_install", { payload: { id: extension }, error }),
  Rpc.make("extension_uninstall", { payload: { id: extension }, error }),
  Rpc.make("extension_pin", {
    payload: { id: extension, pinned: told(Schema.Boolean, "false hides the button") },
    error,
  }),
  Rpc.make("extension_popup", { payload: { id: extension }, success: ExtensionPopup, error }),
  Rpc.make("extension_popups", { payload: {}, success: Schema.Array(ExtensionPopup), error }),
  Rpc.make("extension_popup_close", { payload: { tab: told(TabId, "The popup's id, from extension_popup") }, error }),
  Rpc.make("extension_logs", {
    payload: {
      id: extension,
      since: optional(
        Schema.Int,
        "Only the entries after this seq: the last seq of the entries before, to follow along",
      ),
      level: optional(ExtensionLogLevel, "Only this level and worse, default debug (everything)"),
    },
    success: Schema.Array(ExtensionLog),
    error,
  }),
  Rpc.make("downloads", { payload: {}, success: Schema.Array(AgentDownload), error }),
  Rpc.make("mod_list", { payload: {}, success: Schema.Array(InstalledMod), error }),
  Rpc.make("mod_save", {
    payload: {
      manifest,
      enabled: optional(Schema.Boolean, "Default to the existing state, or on for a new mod"),
    },
    success: InstalledMod,
    error,
  }),
  Rpc.make("mod_delete", { payload: { id: Schema.String }, error }),
  Rpc.make("boost_list", { payload: {}, success: Schema.Array(Boost), error }),
  Rpc.make("boost_save", {
    payload: {
      site,
      enabled: optional(Schema.Boolean, "false keeps the boost but turns it off"),
      css: optional(Schema.String, "CSS for the site's pages, replacing the boost's"),
      js: optional(
        Schema.String,
        "JavaScript run in the page's own world in every frame of the site as it loads, replacing the boost's",
      ),
      zaps: optional(Schema.Array(Schema.String), "CSS selectors of elements to hide, replacing the boost's"),
      font: optional(BoostFont, "The page's font, Original for the site's own"),
      colors: optional(BoostColors, "Original, Dark, Grayscale or Sepia"),
      tint: optional(BoostTint, "A colour washed over the page, None for none"),
    },
    success: Boost,
    error,
  }),
  Rpc.make("boost_delete", { payload: { site }, error }),
] as const
