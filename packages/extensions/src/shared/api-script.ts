/** What runs in an extension's pages and worker before anything of its own. */
export const API_SCRIPT = "ferrune-api.js"
/** Stands in the copy of each page. */
export const API_TAG = `<script src="/${API_SCRIPT}"></script>`
