/** Takes all the memory that it can get. */
export function activate() {
  const taken = [];
  for (;;) taken.push(new Uint8Array(1e7).fill(1));
}
