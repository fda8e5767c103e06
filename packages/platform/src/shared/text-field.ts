/** Where text is typed, unlike what is clicked or chosen. */
export const isTextField = (node: unknown): node is HTMLInputElement | HTMLTextAreaElement =>
  node instanceof HTMLTextAreaElement ||
  (node instanceof HTMLInputElement && /^(text|search|url|tel|email|password|number)$/.test(node.type))
