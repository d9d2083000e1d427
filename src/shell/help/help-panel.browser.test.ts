/*
 * Checks the search on the topics alone, then the panel on the page frame. The panel keeps its
 * query and its open answers from call to call, and which topics it shows depends on the page
 * actions added so far, so the order of the steps within a test counts.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions } from '../../ui/page-actions';
import { closeHelp, filterHelp, openHelp } from './help-panel';
import { filterHelpTopics, helpTopics } from './help-topics';

const entries = () => [...document.querySelectorAll<HTMLElement>('.help-entry')];
const shown = () => entries().map(({ dataset }) => dataset.id);
const categories = () => [...document.querySelectorAll('.help-cat')].map((heading) => heading.textContent);

beforeEach(showPageFrame);

test('a search finds what contains it in the question, the answer or the search words', () => {
  const find = (query: string) => filterHelpTopics(helpTopics, query).map(({ id }) => id);
  expect(find('   ')).toHaveLength(helpTopics.length);
  // The word stands in the keywords of that topic alone.
  expect(find('tippecanoe')).toEqual(['import-pmtiles']);
  expect(find('SHARE')).toEqual(find('share'));
  expect(find('share')).toContain('share-map-qr');
  expect(find('map share')).toEqual([]); // as it stands, not word by word
});

test('a topic shows when its feature is there', () => {
  openHelp();
  expect(shown()).not.toContain('measure');
  // An empty function is enough: the topic asks whether the action is there, not what it does.
  addPageActions({ toggleMeasure() {} });
  openHelp();
  expect(shown()).toContain('measure');
});

test('an answer stays open while the list is filtered, and through closing', async () => {
  openHelp();
  await userEvent.click(document.querySelector('[data-id="storage"] button') as HTMLElement);
  filterHelp('<b>nowhere');
  expect(document.getElementById('helpList')?.textContent).toContain('Nothing matches “<b>nowhere”.');
  filterHelp('free up');
  expect(categories()).toEqual(['Troubleshooting']);
  closeHelp();
  openHelp();
  // openHelp without a query keeps "free up", so storage is the one entry.
  expect(entries().map((entry) => entry.classList.contains('open'))).toEqual([true]);
});
