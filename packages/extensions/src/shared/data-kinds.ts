import type { ClearedData } from "@ferrune/engine"

/**
 * What each name of Chromium's stands for here. The browser keeps no passwords, no form data and nothing for plug-ins, and
 * Chromium lets extensions go on naming what it has given up itself.
 */
export const DATA_KINDS: Readonly<Record<string, keyof ClearedData | undefined>> = {
  appcache: undefined,
  cache: "cache",
  cacheStorage: "cookies",
  cookies: "cookies",
  downloads: "downloads",
  fileSystems: "cookies",
  formData: undefined,
  history: "history",
  indexedDB: "cookies",
  localStorage: "cookies",
  passwords: undefined,
  pluginData: undefined,
  serverBoundCertificates: undefined,
  serviceWorkers: "cookies",
  webSQL: undefined,
}

export const checkDataKinds = (kinds: object): void => {
  const unknown = Object.keys(kinds).find((name) => !Object.hasOwn(DATA_KINDS, name))
  if (unknown !== undefined)
    throw new TypeError(`Error at parameter 'dataToRemove': Unexpected property: '${unknown}'.`)
}
