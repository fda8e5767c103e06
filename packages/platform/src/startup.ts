/** The little that has to be there before Chromium starts; loading everything else first would hold it up. */
export * from "./application.ts"
export * from "./chromium/chromium.ts"
export { showErrorBox } from "./desktop/error-box.ts"
export type { Launch } from "./single-instance.ts"
