/*
 * Checks the text that `itemDetails` puts under a name, first in English and then in German.
 * `setLocale` must be awaited between the two, as the labels are translated at each call.
 */
import { expect, test } from 'vitest';
import { setLocale } from '../../core/i18n/translation';
import { createMapObject } from '../store/object-store';
import { itemDetails } from './list-rows';

test('the line under a name has what was chosen for the item, in the language of the app', async () => {
  const details = (Priority: string) =>
    itemDetails(createMapObject({ type: 'assignment-area', sar: { Priority, Resource: 'K9' } }));
  const clue = createMapObject({ type: 'clue', clue: { instructions: 'collect', location: 'Creek' } });
  expect([details('Low'), details('High'), itemDetails(clue)]).toEqual(['K9', 'Pri: High · K9', 'Collect · Creek']);
  await setLocale('de');
  // “Niedrig” is the German label of “Low”, so it is left out just the same.
  expect([details('Low'), details('Niedrig'), itemDetails(clue)]).toEqual(['K9', 'K9', 'Mitnehmen · Creek']);
});
