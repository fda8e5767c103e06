// Hands each pressed command to the binding as JSON; without a tab, the window's id becomes null.
chrome.commands.onCommand.addListener((keys, tab) => globalThis.ferruneKey(JSON.stringify([keys, tab?.windowId])))
