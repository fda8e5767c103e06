import { join } from "node:path"

export const PAGES_FOLDER = join(import.meta.dirname, "..", "..", "..", "..", "ui", "dist", "ferrune", "quarn")
