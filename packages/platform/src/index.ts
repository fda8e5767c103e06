export * from "./devtools.ts"
export * from "./emitter.ts"
