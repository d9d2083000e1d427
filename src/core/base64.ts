/** Bytes as text, for the bridge to a native shell. */

const sliceLength = 32_768; // more arguments at once overflow the stack

export async function encodeBase64(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  return globalThis.FileReader ? readDataUrl(new Blob([bytes])) : encodeBase64Now(bytes);
}

/** For a few kilobytes that can't wait. */
export function encodeBase64Now(bytes: Uint8Array): string {
  let text = '';
  for (let start = 0; start < bytes.length; start += sliceLength) {
    text += String.fromCharCode(...bytes.subarray(start, start + sliceLength));
  }
  return btoa(text);
}

/** Many times faster than `btoa`, and beside the page's thread. */
function readDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => {
      const url = String(reader.result);
      resolve(url.slice(url.indexOf(',') + 1));
    };
    reader.onerror = () => reject(reader.error ?? new Error('base64 encode failed'));
    reader.readAsDataURL(blob);
  });
}

export function decodeBase64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text);
  const bytes = new Uint8Array(letters.length);
  for (let index = 0; index < letters.length; index++) bytes[index] = letters.charCodeAt(index);
  return bytes;
}
