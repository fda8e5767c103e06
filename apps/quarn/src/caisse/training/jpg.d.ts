/**
 * Gives an imported `.jpg` the type of its address, a string.
 */
declare module "*.jpg" {
  const address: string
  export default address
}
