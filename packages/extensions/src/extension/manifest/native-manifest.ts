import { relay } from "@ferrune/platform"
import type { Manifest } from "../../shared/manifest.ts"

/** The others reach what all partitions share, or tabs that Chromium has none of: our own script offers those. */
const NATIVE_PERMISSIONS = new Set([
  "clipboardRead",
  "clipboardWrite",
  "geolocation",
  "idle",
  "nativeMessaging",
  "notifications",
  "offscreen",
  "power",
  "storage",
  "system.cpu",
  "system.display",
  "system.memory",
  "system.storage",
  "tts",
  "unlimitedStorage",
])

const KEPT = [
  "manifest_version",
  "name",
  "short_name",
  "description",
  "version",
  "version_name",
  "default_locale",
  "content_security_policy",
  "cross_origin_embedder_policy",
  "cross_origin_opener_policy",
  "sandbox",
  "storage",
]

/** An extension with what the user allowed it. */
export interface Allowed {
  readonly manifest: Manifest
  readonly permissions: ReadonlyArray<string>
  readonly hosts: ReadonlyArray<string>
}

/** Chromium would let it read the user's files too, as it does with what developers load. */
const sitesIn = (pattern: string): ReadonlyArray<string> =>
  pattern === "<all_urls>" ? ["*://*/*"] : pattern.startsWith("file:") ? [] : [pattern]

/** What Chromium itself lets an extension do. */
export const nativeRights = ({ permissions, hosts }: Omit<Allowed, "manifest">) => ({
  permissions: permissions.filter((permission) => NATIVE_PERMISSIONS.has(permission)),
  host_permissions: hosts.flatMap(sitesIn),
})

export interface NativePlace {
  /** What gives the copy its id. */
  readonly key: string
  /** The file that loads our script before the extension's own worker. */
  readonly worker: string
  /** The origin of our windows, in whose frames the extension's pages are shown. */
  readonly shownBy: string
  /** The id that another extension has here. */
  readonly idOf: (extension: string) => string
}

/** What Chromium is told of an extension. */
export const nativeManifest = (allowed: Allowed, place: NativePlace): object => {
  const { manifest } = allowed
  const all = manifest as unknown as Record<string, unknown>
  // Web pages never reach an address of Chromium's kind: they get theirs from us.
  const opened = (manifest.web_accessible_resources ?? []).flatMap(({ resources = [], extension_ids: ids = [] }) =>
    ids.length === 0 ? [] : { resources, extension_ids: ids.map((id) => (id === "*" ? id : place.idOf(id))) },
  )
  return {
    ...Object.fromEntries(KEPT.filter((name) => all[name] !== undefined).map((name) => [name, all[name]])),
    ...nativeRights(allowed),
    key: place.key,
    background: { service_worker: place.worker, ...(manifest.background?.type === "module" ? { type: "module" } : {}) },
    // All that others say comes by way of us.
    externally_connectable: { ids: [relay.id] },
    web_accessible_resources: [{ resources: ["*"], matches: [`${place.shownBy}/*`] }, ...opened],
  }
}
