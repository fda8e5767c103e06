/*
 * Imports the parts of the window's document for what they do as they load, then adds the style
 * sheet and calls `openDocument`, which runs only after those imports have been evaluated.
 */
import "./appearance.ts"
import "./boxes/boxes.ts"
import "./clipboard.ts"
import "./console-noise.ts"
import "./file-chooser.ts"
import "./pages/floating-video.ts"
import "./pages/frames.ts"
import "./boxes/hints.ts"
import look from "./host.css" with { type: "css" }
import "./boxes/menus.ts"
import "./pages/pages.ts"
import "./pages/pinch.ts"
import "./rules/enforce.ts"
import "./rules/watch-requests.ts"
import "./screen.ts"
import "./sessions.ts"
import "./boxes/suggestions.ts"
import "./pages/warm-frames.ts"
import "./pages/whole-pages.ts"
import "./pages/window-zoom.ts"
import { openDocument } from "./registry.ts"

document.adoptedStyleSheets.push(look)
openDocument()
