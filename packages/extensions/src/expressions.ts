/** What runs regular expressions of extensions in the main process. It is large, and few extensions have any. */
export const loadExpressions = async () => (await import("@ferrune/platform/shared/expressions.ts")).makeExpression
