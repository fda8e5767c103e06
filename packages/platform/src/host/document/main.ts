import "./appearance.ts"
import "./boxes.ts"
import "./clipboard.ts"
import "./file-chooser.ts"
import "./floating-video.ts"
import "./frames.ts"
import "./menus.ts"
import "./pages.ts"
import "./screen.ts"
import "./sessions.ts"
import "./warm-frames.ts"
import { openDocument } from "./registry.ts"

openDocument()
