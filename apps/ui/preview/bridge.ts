// Runs before the interface's own scripts, as the page bridge does.
globalThis.vesk = (parent as unknown as typeof globalThis).preview.connect()
globalThis.ferruneServices = new URLSearchParams(parent.location.search).get("services") ?? ""
