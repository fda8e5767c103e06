export { PermissionPrompt } from "./permission-prompt.tsx"
export { SignIn } from "./sign-in.tsx"
