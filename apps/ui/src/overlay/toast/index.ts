export { Toast } from "./toast.tsx"
export { toastContent } from "./toast-content.ts"
