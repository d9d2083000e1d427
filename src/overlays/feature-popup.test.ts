import { expect, test } from 'vitest';
import { formatDate } from '../core/i18n/locale-formatting';
import { listAttributes } from './feature-popup';

const at = (time: number) => formatDate(time, { dateStyle: 'medium', timeStyle: 'short' });

test.each([
  [{ NAME_ONE: 'A', stroke: '#f00', empty: '' }, [['NAME ONE', 'A']]],
  [{ fire_discovery_dateTime: 1.7e12 }, [['fire discovery date Time', at(1.7e12)]]],
  [{ attr_ModifiedOnDateTime: '1700000000000' }, [['Modified On Date Time', at(1.7e12)]]],
  [
    { date: 99_999_999_999, poly_Acres: 0 },
    [
      ['date', '99999999999'],
      ['Acres', '0'],
    ],
  ],
])('the attributes of %j are shown as %j', (properties, rows) => {
  expect(listAttributes(properties)).toEqual(rows);
});

test('at most 24 attributes are shown', () => {
  expect(listAttributes(Array.from({ length: 30 }, (_, i) => i))).toHaveLength(24);
});
