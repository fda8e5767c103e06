/**
 * Types an imported font file as its raw bytes.
 */
declare module "*.woff2" {
  const bytes: Uint8Array<ArrayBuffer>
  export default bytes
}
