// Counts the paragraphs in HTML sent to it, and leaves other messages unanswered.
chrome.runtime.onMessage.addListener(({ parse }, _sender, respond) => {
  if (parse) respond(new DOMParser().parseFromString(parse, "text/html").querySelectorAll("p").length)
})
