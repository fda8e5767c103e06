// Read by the script that runs later in the same world.
// biome-ignore lint/correctness/noUnusedVariables: it is used there
var early = document.readyState + (document.body === null ? " without body" : "")
