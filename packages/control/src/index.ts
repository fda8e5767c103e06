export * from "./canvases.ts"
export * from "./devices.ts"
export * from "./image.ts"
export * from "./shot-look.ts"
