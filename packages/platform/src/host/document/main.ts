import "./frames.ts"
import "./pages.ts"
import "./sessions.ts"
import { openDocument } from "./registry.ts"

openDocument()
