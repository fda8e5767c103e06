export * from "./checklist.ts"
export * from "./visible-text.ts"
