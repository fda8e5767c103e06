// Read by the script that runs later in the same world.
var early = document.readyState + (document.body === null ? " without body" : "")
document.documentElement.dataset.early = early
