/** The external receiver, as far as positions are concerned. While it is active it is the source of them all. */
import { hook } from '../../core/hook';
import type { OnError, OnFix } from './fixes';

export interface ExternalSource {
  /** Whether a receiver is connected, with or without a fix. */
  isActive(): boolean;
  /** A fix that the receiver already has comes at once. Returns the function that ends it. */
  subscribe(onFix: OnFix, onError: OnError): () => void;
}

const none: ExternalSource = { isActive: () => false, subscribe: () => () => {} };

export const externalSource = hook((): ExternalSource => none);

export const setExternalSource = (source: ExternalSource): void => externalSource.connect(() => source);
