/** What sites keep, with the protocol's name for it. */
export const SITE_KINDS = {
  cacheStorage: "cache_storage",
  cookies: "cookies",
  fileSystems: "file_systems",
  indexedDB: "indexeddb",
  localStorage: "local_storage",
  serviceWorkers: "service_workers",
} as const

/**
 * All that Chromium has a name for. The browser keeps no passwords, no form data and nothing for plug-ins, and Chromium lets
 * extensions go on naming what it has given up itself.
 */
export const DATA_KINDS: ReadonlyArray<string> = [
  "appcache",
  "cache",
  "downloads",
  "formData",
  "history",
  "passwords",
  "pluginData",
  "serverBoundCertificates",
  "webSQL",
  ...Object.keys(SITE_KINDS),
]

export const checkDataKinds = (kinds: object): void => {
  const unknown = Object.keys(kinds).find((name) => !DATA_KINDS.includes(name))
  if (unknown !== undefined)
    throw new TypeError(`Error at parameter 'dataToRemove': Unexpected property: '${unknown}'.`)
}
