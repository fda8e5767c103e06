export { Dashboard } from "./dashboard/dashboard.tsx"
export { appsPageLink, makerApps, managePins } from "./maker-links.ts"
export { Workspace } from "./workspace.tsx"
