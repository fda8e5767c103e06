export * from "./chromium/chromium.ts"
export * from "./devtools.ts"
export * from "./emitter.ts"
export * from "./host/host-document.ts"
