/** Reads the answers of strangers' servers, which can be endless. */
import { type Bytes, joinBytes } from '../archives/join-bytes';
import { markForTranslation } from '../core/i18n/translation';

/** In bytes: more than a plugin's memory can take would only fill the page's. */
const longestAnswer = 64 * 1024 * 1024;

export async function readBody({ body }: Response): Promise<Bytes> {
  const chunks: Bytes[] = [];
  const reader = body?.getReader();
  let length = 0;
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    length += part.value.length;
    if (length > longestAnswer) {
      void reader?.cancel().catch(() => {}); // the answer is given up anyway
      throw new Error(markForTranslation('the answer is larger than 64 MB'));
    }
    chunks.push(part.value);
  }
  return joinBytes(chunks);
}
