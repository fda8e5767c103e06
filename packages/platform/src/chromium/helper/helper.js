chrome.commands.onCommand.addListener((keys, tab) => globalThis.ferruneKey(JSON.stringify([keys, tab?.windowId])))

// Downloads are shown by our own interface.
chrome.downloads.setUiOptions({ enabled: false })
