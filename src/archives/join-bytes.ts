export type Bytes = Uint8Array<ArrayBuffer>;

/** Into memory of their own, which can be handed to a worker. */
export function joinBytes(chunks: readonly Bytes[]): Bytes {
  const joined = new Uint8Array(chunks.reduce((total, chunk) => total + chunk.length, 0));
  let end = 0;
  for (const chunk of chunks) {
    joined.set(chunk, end);
    end += chunk.length;
  }
  return joined;
}
