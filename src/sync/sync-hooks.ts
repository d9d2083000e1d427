/** The steps of the start of the TAK links, in their order. */
import { hook } from '../core/hook';

const nothing = (): void => {};

export const setTakAppVersion = hook((_version: string): void => {});
export const applyLocalTakNetworkSetting = hook(nothing);
