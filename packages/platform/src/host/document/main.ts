import "./boxes.ts"
import "./frames.ts"
import "./menus.ts"
import "./pages.ts"
import "./sessions.ts"
import { openDocument } from "./registry.ts"

openDocument()
