/** Reads what a TAK link has received, and hands it on. */
import { errorText } from '../../core/error-text';
import { decodeCotInput } from '../../exchange/cot/decode';
import { type Hearing, ingestCot } from './ingest';

/** `name` is for the console. */
export function receiveCot(frame: string | Uint8Array, name: string, hearing: Hearing = {}): void {
  try {
    const record = decodeCotInput(frame);
    if (record) ingestCot(record, hearing);
  } catch (error) {
    console.warn(`[${name}] undecodable frame:`, errorText(error));
  }
}
