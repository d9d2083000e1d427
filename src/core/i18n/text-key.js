/**
 * The catalogue key of an English text: its first eight words. Plain JavaScript, because `scripts/texts.mjs` uses it too.
 *
 * @param {string} text
 * @returns {string}
 */
export const textKey = (text) => `ui.${(text.toLowerCase().match(/[a-z0-9]+/g) ?? []).slice(0, 8).join('_')}`;
