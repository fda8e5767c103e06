export { OfflineWindow } from "./offline-window.tsx"
