/** In a document: the value that the main process sent packed. */
export const unpackJson = (packed: string): Promise<unknown> => {
  const bytes = new Blob([Uint8Array.fromBase64(packed)]).stream()
  return new Response(bytes.pipeThrough(new DecompressionStream("deflate-raw"))).json()
}
