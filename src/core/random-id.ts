/** A text that no one else makes. Pages that don't come over a secure connection have no UUIDs. */
export const makeRandomId = (): string =>
  globalThis.crypto?.randomUUID?.() ?? `f${Date.now().toString(36)}${Math.random().toString(36).slice(2)}`;
