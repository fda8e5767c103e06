export type { LayerModel, LayerNext } from "./behaviour.ts"
export { defineLayer, type Layer, type LayerProps } from "./layer.tsx"
export type { LifecycleMessage } from "./message.ts"
