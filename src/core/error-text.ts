/** What was thrown, in words: also for what is no `Error`. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));
