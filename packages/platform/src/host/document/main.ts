import "./frames.ts"
import { openDocument } from "./registry.ts"

openDocument()
