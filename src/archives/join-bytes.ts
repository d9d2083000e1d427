export type Bytes = Uint8Array<ArrayBuffer>;

export function joinBytes(chunks: readonly Bytes[]): Bytes {
  if (chunks.length === 1) return chunks[0];
  const joined = new Uint8Array(chunks.reduce((total, chunk) => total + chunk.length, 0));
  let end = 0;
  for (const chunk of chunks) {
    joined.set(chunk, end);
    end += chunk.length;
  }
  return joined;
}
