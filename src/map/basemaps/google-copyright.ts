/** What Google says is on show: its texts change with the view, and each belongs to one basemap. */
import { moduleState } from '../../core/module-state';

const state = moduleState(() => ({ text: '', baseKey: '' }));

/** The text last fetched for this very basemap, or an empty one. */
export const googleCopyright = (baseKey: string): string => (baseKey === state.baseKey ? state.text : '');

export const hasGoogleCopyright = (): boolean => state.text !== '';

export function setGoogleCopyright(text: string, baseKey: string): void {
  Object.assign(state, { text, baseKey });
}
