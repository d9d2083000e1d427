/*
 * Checks which manifests are taken, how gaps in them are filled, and what the parsed result then
 * permits. Most cases lay a few fields over one sound manifest, so an error or warning can come
 * only from the field under test. Host access and consent stamps are tested on manifests that went
 * through the parser, because both rely on its lower-casing and on the permission that it adds for
 * hosts. The checks of single values and the comparison of versions are called directly.
 */
import { expect, test } from 'vitest';
import {
  comparePluginVersions,
  isPluginRelativePath,
  isValidHostPattern,
  isValidPluginId,
  parsePluginManifest,
  pluginConsentStamp,
  pluginHostAllowed,
} from './manifest';
import { permissionText } from './permissions';

const sound = { id: 'com.example.weather', name: 'Weather', version: '1.2' };
const parse = (fields: object) => parsePluginManifest({ ...sound, ...fields });
/**
 * Throws on a refused manifest, so that a mistake in a test's fields shows up here and not as a
 * confusing null later.
 */
const parseSound = (fields: object) => {
  const { manifest } = parse(fields);
  if (!manifest) throw new Error('refused');
  return manifest;
};

test('a manifest that says little is completed', () => {
  // A number as author counts as absent, and so does an empty "main", which becomes main.js.
  // Neither earns a warning; only the version does.
  expect(parsePluginManifest('{"id": "a1", "name": "A", "author": 7, "main": ""}')).toEqual({
    manifest: {
      id: 'a1',
      name: 'A',
      version: '0.0.0',
      author: '',
      description: '',
      homepage: '',
      icon: '',
      main: 'main.js',
      apiLevel: 1,
      permissions: [],
      hosts: [],
    },
    errors: [],
    warnings: ['"version" is missing; treated as 0.0.0'],
  });
});

// A string goes to the parser as raw JSON text, while an object is laid over the sound manifest
// first.
test.each([
  ['{', [expect.stringMatching(/^plugin\.json is not valid JSON: ./)]],
  ['[]', ['plugin.json must be a JSON object']],
  ['null', ['plugin.json must be a JSON object']],
  ['{}', [expect.stringMatching(/^"id" must be 2 to 64 characters/), '"name" is required']],
  [{ main: '../x.js' }, ['"main" must be a file inside the plugin\'s folder']],
  [{ icon: '/x.png' }, [expect.stringMatching(/^"icon" must be/)]],
  [{ apiLevel: 6 }, ['This plugin needs plugin API level 6; this app has level 5. Update the app to use it.']],
  ...['2', 0, 1.5, null].map((apiLevel) => [{ apiLevel }, ['"apiLevel" must be a whole number of 1 or more']]),
  [{ permissions: 'network' }, ['"permissions" must be a list']],
  [{ permissions: ['Network', 3] }, ['each permission must be a name in quotes']],
  [{ hosts: {} }, ['"hosts" must be a list of host names']],
  [{ hosts: ['https://a.test', 'b.test'] }, [expect.stringMatching(/^"hosts" entries must be host names such as/)]],
] as [string | object, unknown[]][])('%j is refused', (source, errors) => {
  const result = typeof source === 'string' ? parsePluginManifest(source) : parse(source);
  // Arrays must match in full length here, so an additional error fails the case. Warnings are not
  // compared.
  expect(result).toMatchObject({ manifest: null, errors });
});

test('permissions are known ones, each once, in their order', () => {
  // "constructor" would be found on a plain object through its prototype, so it shows that the
  // lookup knows only the listed names. The two spellings of "network" must end up as one.
  const permissions = ['items', 'NETWORK', 'network', 'gps', 'constructor'];
  const { manifest, warnings } = parse({ permissions });
  expect(manifest?.permissions).toEqual(['network', 'items']);
  expect(warnings).toEqual(['unknown permission "gps" ignored', 'unknown permission "constructor" ignored']);
  expect(permissionText('constructor')).toBe('');
});

test.each([
  [
    isValidPluginId,
    ['a1', '0.9', 'a'.repeat(64)],
    ['Weather', '-weather', 'a', 'com..weather', 'a'.repeat(65), 'a/b', 7],
  ],
  [
    isPluginRelativePath,
    ['main.js', 'lib\\a.js', 'lib/', './a', 'radio', 'constructor'],
    ['', '/a', '\\a', '../a', 'a/../../b', 'a\\..\\b', 'a//b', 'C:a', 'a:b', null],
  ],
  [
    isValidHostPattern,
    ['a.test', '*.a.test', 'localhost', '192.168.1.9'],
    ['', '*.', '*', '.a', 'a.', 'a:80', 'https://a', 'a/b', 'u@a', '[::1]', 'a.*.b', 'a'.repeat(254)],
  ],
] as [(value: unknown) => boolean, unknown[], unknown[]][])('%o', (isValid, good, bad) => {
  // Comparing the wrongly judged values with an empty list makes a failure print them, which a
  // plain true or false would not.
  expect(good.filter((value) => !isValid(value))).toEqual([]);
  expect(bad.filter(isValid)).toEqual([]);
});

test('a plugin reaches the hosts that it names, and any when it names none', () => {
  const reach = (fields: object, names: string[]) => {
    const manifest = parseSound(fields);
    return names.filter((name) => pluginHostAllowed(manifest, name));
  };
  // "xa.test" ends in "a.test" but not in ".a.test", so it catches a wildcard that ignores where a
  // label begins.
  const names = ['a.test', 'B.A.test', 'xa.test', 'b.test'];
  expect(reach({ hosts: ['*.A.test'] }, names)).toEqual(['a.test', 'B.A.test']);
  expect(reach({ hosts: ['b.test'] }, names)).toEqual(['b.test']);
  expect(reach({ permissions: ['network'] }, names)).toEqual(names);
  // An empty host list opens nothing by itself: without the network permission every name is
  // refused.
  expect(reach({}, names)).toEqual([]);
});

test('the user is asked again when a plugin wants more, not when it lists the same in another order', () => {
  const stamp = (permissions: string[], hosts: string[]) => pluginConsentStamp(parseSound({ permissions, hosts }));
  expect(stamp(['items', 'network'], ['b.test', 'a.test'])).toBe('com.example.weather|network,items,|a.test,b.test,');
  // The second stamp doesn't list "network", yet is equal, because naming hosts adds that
  // permission.
  expect(stamp(['network', 'items'], ['a.test', 'b.test'])).toBe(stamp(['items'], ['b.test', 'a.test']));
});

test.each([
  ['1.2', '1.2.0.0', 0],
  ['1.10', '1.9', 1],
  ['2', '1.9.9.9', 1],
  ['1.2.3-beta', 'v1.2.3', 0],
  ['1.2.3.4.5', '1.2.3.4.6', 0],
  ['', '0.0.1', -1],
])('version %j beside %j: %d', (a, b, order) => {
  expect(comparePluginVersions(a, b)).toBe(order);
  // Negating 0 gives -0, which toBe tells apart from 0; adding 0 turns it back.
  expect(comparePluginVersions(b, a)).toBe(-order + 0);
});
