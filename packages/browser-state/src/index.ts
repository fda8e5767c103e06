export type { StoreAction } from "./action.ts"
export * from "./closed-tabs.ts"
export * from "./state.ts"
export * from "./store.ts"
