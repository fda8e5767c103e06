export { ProfileEditor } from "./profile-editor.tsx"
