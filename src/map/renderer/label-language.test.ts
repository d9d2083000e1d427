import { expect, test, vi } from 'vitest';
import type { MapView } from '../map-view';
import { applyLabelLanguage, isNameTextField, labelTextExpression, pickLabelLanguage } from './label-language';

test.each([
  [['de-CH', 'en'], 'de'],
  [['zh-TW', 'fr'], 'fr'],
  [['ja'], 'local'],
  [['local', 'EN_us'], 'en'],
  [[], 'local'],
  ['pt-BR', 'pt'],
])('browser languages %j give the label language %s', (preferences, language) => {
  expect(pickLabelLanguage(preferences)).toBe(language);
});

test.each([
  ['{name}', true],
  ['{name_en}\n{ele}', true],
  ['{name:zh-Hant}', true],
  ['{ref}', false],
  ['name', false],
  [['get', 'name_de'], true],
  [['get', 'name:latin'], false],
  [['get', 'ref'], false],
  [['format', ['coalesce', ['get', 'name:en'], ['get', 'name']], {}, '\n', {}, ['get', 'ele'], {}], true],
  [['concat', ['get', 'ref'], ' ', ['get', 'network']], false],
  [undefined, false],
])('the label text %j shows a place name: %s', (text, isName) => {
  expect(isNameTextField(text)).toBe(isName);
});

test('labels with place names change, others stay, and one refused layer does not stop the rest', () => {
  const symbol = (id: string, text?: string) => ({ id, type: 'symbol', layout: { 'text-field': text } });
  const layers = [
    symbol('towns', '{name_en}'),
    symbol('old', '{name}'),
    symbol('roads', '{ref}'),
    symbol('peaks', '{name}'),
  ];
  const changed = new Map<string, unknown>();
  const setLayoutProperty = vi.fn((id: string, _property: string, value: unknown) => {
    if (id === 'old') throw new Error('no such layer');
    changed.set(id, value);
  });
  const map = { getStyle: () => ({ layers }), setLayoutProperty } as unknown as MapView;

  expect(applyLabelLanguage(map, 'de')).toBe(2);
  expect([...changed.keys()]).toEqual(['towns', 'peaks']);
  expect(changed.get('towns')).toEqual(['coalesce', ['get', 'name:de'], ['get', 'name_de'], ['get', 'name']]);
  expect(applyLabelLanguage(null, 'de')).toBe(0);
});

test('a language that map data does not have gives the local name', () => {
  expect(labelTextExpression('ja')).toEqual(['get', 'name']);
});
