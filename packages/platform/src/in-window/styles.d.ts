/**
 * Types the default import of a CSS file as a style sheet.
 */
declare module "*.css" {
  const sheet: CSSStyleSheet
  export default sheet
}
