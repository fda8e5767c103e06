// Tells whoever started this thread that its script ran.
postMessage("in a thread")
