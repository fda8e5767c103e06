// Downloads are shown by our own interface.
chrome.downloads.setUiOptions({ enabled: false })
