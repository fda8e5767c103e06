chrome.commands.onCommand.addListener((keys, tab) =>
  globalThis.ferruneKey(JSON.stringify([keys, Date.now(), tab?.windowId])),
)

// Downloads are shown by our own interface.
chrome.downloads.setUiOptions({ enabled: false })

const tellOfNotice = (...news) => globalThis.ferruneNotice?.(JSON.stringify(news))
chrome.notifications.onClicked.addListener((id) => tellOfNotice(id, "click", -1))
chrome.notifications.onButtonClicked.addListener((id, button) => tellOfNotice(id, "click", button))
chrome.notifications.onClosed.addListener((id) => tellOfNotice(id, "close", -1))
chrome.notifications.onPermissionLevelChanged.addListener((level) => level === "denied" && tellOfNotice("", level, -1))

// A profile may still hold rules that let frames use the cookies of their sites.
chrome.contentSettings.cookies.clear({})
