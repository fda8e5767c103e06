export { Dashboard } from "./dashboard/dashboard.tsx"
export { Workspace } from "./workspace.tsx"
