import type { Manifest } from "../shared/manifest.ts"

export const API_SCRIPT = "ferrune-api.js"

/** The others reach what all partitions share, or tabs that Chromium has none of: our own script offers those. */
const NATIVE_PERMISSIONS = new Set([
  "alarms",
  "clipboardRead",
  "clipboardWrite",
  "fontSettings",
  "geolocation",
  "idle",
  "nativeMessaging",
  "notifications",
  "offscreen",
  "power",
  "privacy",
  "proxy",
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

/** What stands for the toolbar button, which only Chromium's own could have under its name. */
export const ACTION_COMMAND = "ferrune-action"

/** Chromium takes their keys before any document hears them. */
const commandsOf = ({ commands = {} }: Manifest): object =>
  Object.fromEntries(
    Object.entries(commands)
      .filter(([, { suggested_key: keys }]) => keys)
      .map(([name, { suggested_key, description }]) => [
        name === "_execute_action" ? ACTION_COMMAND : name,
        {
          suggested_key: typeof suggested_key === "string" ? { default: suggested_key } : suggested_key,
          description: description || name,
        },
      ]),
  )

/** What Chromium is told of an extension. `worker` is the file that loads our script before the extension's own worker. */
export const nativeManifest = (manifest: Manifest, key: string, worker: string): object => {
  const all = manifest as unknown as Record<string, unknown>
  const { permissions = [], optional_permissions: optional = [] } = manifest
  const hosts = [
    ...(manifest.host_permissions ?? []),
    ...(manifest.optional_host_permissions ?? []),
    ...permissions.filter((permission) => permission.includes("://") || permission === "<all_urls>"),
  ]
  return {
    ...Object.fromEntries(KEPT.filter((name) => all[name] !== undefined).map((name) => [name, all[name]])),
    key,
    permissions: [...new Set([...permissions, ...optional])].filter((permission) => NATIVE_PERMISSIONS.has(permission)),
    host_permissions: [...new Set(hosts)],
    commands: commandsOf(manifest),
    background: { service_worker: worker, ...(manifest.background?.type === "module" ? { type: "module" } : {}) },
    // Its pages are shown in frames of our windows. Web pages never reach an address of this kind.
    web_accessible_resources: [{ resources: ["*"], matches: ["<all_urls>"] }],
  }
}
