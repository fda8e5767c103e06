import type { Manifest } from "./manifest.ts"

/** The worker runs from a file of ours, which loads its own. */
export const isWorkerFile = (path: string): boolean => /(^|\/)ferrune-worker[^/]*\.js$/.test(path)

/** The address of a document or worker as the extension knows it. */
export const ownAddress = (url: string, { background }: Manifest): string =>
  isWorkerFile(url) ? new URL(background?.service_worker ?? "", new URL("/", url)).href : url
