import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { type StyleSpecification, validateStyleMin } from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';

const readJson = (path: string) => JSON.parse(readFileSync(`public${path}`, 'utf8'));

/** An expression's texts are icon names and the kinds of place they stand for; icon names begin with their group. */
function findIconNames({ layers }: StyleSpecification): string[] {
  const values = layers.map((layer) => {
    const { layout, paint } = layer as { layout?: Record<string, unknown>; paint?: Record<string, unknown> };
    return [layout?.['icon-image'], paint?.['fill-pattern']];
  });
  const texts = JSON.stringify(values).matchAll(/"((?:\w+:)?(?:icon|transport|marking|pattern)-[^"]+)"/g);
  return [...new Set([...texts].map(([, name]) => name))];
}

/** Icons of a sprite with an id are named "id:icon". */
function listSpriteIcons(sprite: StyleSpecification['sprite'], density: string): string[] {
  const sheets = typeof sprite === 'string' ? [{ id: 'default', url: sprite }] : (sprite ?? []);
  return sheets.flatMap(({ id, url }) =>
    Object.keys(readJson(`${url}${density}.json`)).map((name) => (id === 'default' ? name : `${id}:${name}`)),
  );
}

const findFontStacks = ({ layers }: StyleSpecification): string[] => [
  ...new Set(
    layers.flatMap((layer) => (layer.type === 'symbol' ? (layer.layout?.['text-font'] ?? []) : []) as string[]),
  ),
];

describe.each(readdirSync('public/styles'))('the style %s', (file) => {
  const style: StyleSpecification = readJson(`/styles/${file}`);

  it('is valid', () => {
    expect(validateStyleMin(style)).toEqual([]);
  });

  it('names only icons that its sprite has, in both densities', () => {
    const names = findIconNames(style);
    expect(listSpriteIcons(style.sprite, '')).toEqual(expect.arrayContaining(names));
    expect(listSpriteIcons(style.sprite, '@2x')).toEqual(expect.arrayContaining(names));
  });

  it('has glyphs for its fonts', () => {
    const stacks = findFontStacks(style);
    expect(stacks.length).toBeGreaterThan(0);
    for (const stack of stacks) {
      const glyphs = style.glyphs?.replace('{fontstack}', stack).replace('{range}', '0-255');
      expect(existsSync(`public${glyphs}`), stack).toBe(true);
    }
  });
});
