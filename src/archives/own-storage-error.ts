/** Failures whose message is written for the user and shown as it is; `name` tells them apart. */
export type OwnStorageError = Error & { quarlStorageOwn: true };

export const ownStorageError = (name: string, message: string, cause?: unknown): OwnStorageError =>
  Object.assign(new Error(message, { cause }), { name, quarlStorageOwn: true as const });

export const isOwnStorageError = (error: unknown): error is OwnStorageError =>
  (error as Partial<OwnStorageError> | null | undefined)?.quarlStorageOwn === true;
