import { translateText } from './translation';

/** For people who haven't given a name. The translations have the word as a choice in a list says it, between dashes. */
export const unknownName = (): string => translateText('— Unknown —').replace(/^— | —$/g, '');
