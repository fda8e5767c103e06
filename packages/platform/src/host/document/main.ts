/*
 * Loading these modules runs their top-level code, which registers handlers such as `hints.show`.
 * Imports are evaluated first, so this has happened before `openDocument` is called below.
 */
import "./appearance.ts"
import "./boxes.ts"
import "./clipboard.ts"
import "./console-noise.ts"
import "./file-chooser.ts"
import "./floating-video.ts"
import "./frames.ts"
import "./hints.ts"
import look from "./host.css" with { type: "css" }
import "./menus.ts"
import "./pages.ts"
import "./pinch.ts"
import "./rules/enforce.ts"
import "./rules/watch-requests.ts"
import "./screen.ts"
import "./sessions.ts"
import "./suggestions.ts"
import "./warm-frames.ts"
import "./whole-pages.ts"
import { openDocument } from "./registry.ts"

document.adoptedStyleSheets.push(look)
openDocument()
