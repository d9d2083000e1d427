/** Where plugins read what the TAK links receive, as it came. */
import { createListeners } from '../../core/listeners';

export type TapSource = 'bridge' | 'server' | 'nearby' | 'radio';

const taps = createListeners<[frame: string | Uint8Array, source: TapSource]>('cot-tap');

export const addCotTap = taps.add;
export const notifyCotTaps = taps.tell;
