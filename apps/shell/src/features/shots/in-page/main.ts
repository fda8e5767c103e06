export * from "./devices.ts"
export * from "./measure.ts"
