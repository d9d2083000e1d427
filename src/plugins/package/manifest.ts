/** `plugin.json` says what a plugin is, which of its files runs, and what it may do. It comes from strangers. */
import { errorText } from '../../core/error-text';
import { isRecord } from '../../core/is-record';
import { isPermission, type PluginPermission, sortPermissions } from './permissions';

/** The plugin API that this app offers. */
export const API_LEVEL = 5;

/**
 * The reader looks for this exact spelling, and cuts its length off a path to learn the plugin's
 * folder.
 */
export const manifestName = 'plugin.json';

/**
 * In a parsed result the texts have passed their checks, host patterns are in lower case, and
 * "network" is among the permissions whenever there are hosts. The functions below that take a
 * manifest count on this.
 */
export type PluginManifest = {
  readonly id: string;
  readonly name: string;
  readonly version: string;
  readonly author: string;
  readonly description: string;
  readonly homepage: string;
  /** One of the plugin's files, or the name of an icon of the app. */
  readonly icon: string;
  /**
   * Only the form of the path is checked, not whether the plugin has such a file. It is main.js
   * when none is given.
   */
  readonly main: string;
  /**
   * From 1 up to API_LEVEL in a parsed manifest, since a higher need is an error.
   */
  readonly apiLevel: number;
  readonly permissions: readonly PluginPermission[];
  /** Where the plugin may connect to; anywhere when there are none. */
  readonly hosts: readonly string[];
};

/**
 * The manifest is null as soon as there is one error; warnings alone don't prevent it.
 */
export type ParsedManifest = { manifest: PluginManifest | null; errors: string[]; warnings: string[] };

/**
 * The first character and 1 to 63 more make 2 to 64. Two dots in a row fit the pattern, as in
 * "com..weather", and so need their own check.
 */
export const isValidPluginId = (value: unknown): value is string =>
  typeof value === 'string' && /^[a-z0-9][a-z0-9._-]{1,63}$/.test(value) && !value.includes('..');

/** Whether it names something inside the plugin's folder. */
export function isPluginRelativePath(value: unknown): value is string {
  // The "^" belongs only to the slashes: a colon is refused anywhere, so both "C:a" and "a:b"
  // fail.
  if (typeof value !== 'string' || value === '' || /^[/\\]|:/.test(value)) return false;
  const folders = value.split(/[/\\]/);
  // ".." is refused even where the path would stay inside, as in "a/../b". An empty name may only
  // come last: "lib/" splits into "lib" and "" and passes, but "a//b" has its empty name in the
  // middle.
  return folders.every((name, index) => name !== '..' && (name !== '' || index === folders.length - 1));
}

export function isValidHostPattern(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > 253) return false;
  // Only one leading "*." is taken off before the test. "*." leaves nothing and fails, and the
  // star in "*" or "a.*.b" stays and is no permitted character.
  return /^(?!\.)[a-z0-9.-]+(?<!\.)$/i.test(value.replace(/^\*\./, ''));
}

/** Takes the host name of a parsed address. */
export function pluginHostAllowed({ permissions, hosts }: PluginManifest, hostName: string): boolean {
  // This must come before the look at the hosts, where an empty list means every host.
  if (!permissions.includes('network')) return false;
  const name = hostName.toLowerCase();
  // "*.a.test" is compared as the ending ".a.test". With a dot put before the name, "a.test"
  // itself matches and so does "b.a.test", but ".xa.test" doesn't.
  const matches = (pattern: string): boolean =>
    pattern.startsWith('*.') ? `.${name}`.endsWith(pattern.slice(1)) : name === pattern;
  return hosts.length === 0 || hosts.some(matches);
}

/** The user is asked again when it changes. */
export function pluginConsentStamp({ id, permissions, hosts }: PluginManifest): string {
  const list = (names: readonly string[]): string => names.map((name) => `${name},`).join('');
  // Both lists are sorted, so their order in plugin.json doesn't matter, and the hosts are copied
  // first because sort works in place. The version is left out: an update that wants nothing else
  // keeps its stamp.
  return `${id}|${list(sortPermissions(permissions))}|${list([...hosts].sort())}`;
}

/** -1 when the first is the older one. Whatever isn't a digit only separates numbers. */
export function comparePluginVersions(a: unknown, b: unknown): -1 | 0 | 1 {
  // "v1.2.3" and "1.2.3-beta" both give 1, 2, 3, while "1.2.3-beta4" gives a fourth number, 4. A
  // value without digits, such as undefined, gives none and compares like 0.
  const read = (version: unknown): number[] => (String(version).match(/\d+/g) ?? []).map(Number);
  const [first, second] = [read(a), read(b)];
  for (let index = 0; index < 4; index++) {
    const difference = (first[index] ?? 0) - (second[index] ?? 0);
    if (difference !== 0) return difference < 0 ? -1 : 1;
  }
  return 0;
}

function readApiLevel(level: unknown, errors: string[]): number {
  // Number.isInteger converts nothing, so the text "2" is no level.
  const isSound = Number.isInteger(level) && Number(level) >= 1;
  if (level !== undefined && !isSound) errors.push('"apiLevel" must be a whole number of 1 or more');
  // An unsound level goes on as 1, which keeps it from also being reported as too high.
  const needed = isSound ? Number(level) : 1;
  if (needed > API_LEVEL) {
    errors.push(
      `This plugin needs plugin API level ${needed}; this app has level ${API_LEVEL}. Update the app to use it.`,
    );
  }
  return needed;
}

/**
 * Adds to the lists of the result that it is handed. An unknown name is only a warning, so the
 * plugin still loads without it, but an entry that is no text refuses the manifest. Duplicates
 * stay in until the caller sorts.
 */
function readPermissions(names: unknown, { errors, warnings }: ParsedManifest): PluginPermission[] {
  if (names === undefined) return [];
  if (!Array.isArray(names)) {
    errors.push('"permissions" must be a list');
    return [];
  }
  const known: PluginPermission[] = [];
  for (const name of names) {
    const permission = typeof name === 'string' ? name.toLowerCase() : undefined;
    if (permission === undefined) errors.push('each permission must be a name in quotes');
    else if (isPermission(permission)) known.push(permission);
    else warnings.push(`unknown permission "${name}" ignored`);
  }
  return known;
}

function readHosts(patterns: unknown, errors: string[]): string[] {
  if (patterns === undefined) return [];
  if (!Array.isArray(patterns)) {
    errors.push('"hosts" must be a list of host names');
    return [];
  }
  // A bad pattern is dropped here, but its error refuses the whole manifest, so a shortened list
  // never widens what a plugin may reach.
  return patterns.flatMap((pattern) => {
    if (isValidHostPattern(pattern)) return pattern.toLowerCase();
    errors.push('"hosts" entries must be host names such as "api.example.com" or "*.example.com"');
    return [];
  });
}

/**
 * Gets a draft in which a missing text is empty. The name of an app icon, such as "radio", passes
 * because it also has the form of a relative path.
 */
function checkTexts({ id, name, version, main, icon }: PluginManifest, { errors, warnings }: ParsedManifest): void {
  if (!isValidPluginId(id)) {
    errors.push(
      `"id" must be 2 to 64 characters of a-z, 0-9, '.', '-' or '_', starting with a letter or digit, for example "com.example.weather"`,
    );
  }
  if (!name) errors.push('"name" is required');
  if (!version) warnings.push('"version" is missing; treated as 0.0.0');
  if (!isPluginRelativePath(main)) errors.push(`"main" must be a file inside the plugin's folder`);
  if (icon && !isPluginRelativePath(icon)) {
    errors.push(`"icon" must be a file inside the plugin's folder, or one of the app's icon names`);
  }
}

function parseJson(text: string): { value?: unknown; error?: string } {
  try {
    return { value: JSON.parse(text) };
  } catch (error) {
    return { error: `${manifestName} is not valid JSON: ${errorText(error)}` };
  }
}

/** Takes the text of `plugin.json`, or what was parsed from it. All errors are told together. */
export function parsePluginManifest(source: unknown): ParsedManifest {
  const { value, error } = typeof source === 'string' ? parseJson(source) : { value: source };
  if (error) return { manifest: null, errors: [error], warnings: [] };
  if (!isRecord(value)) return { manifest: null, errors: [`${manifestName} must be a JSON object`], warnings: [] };

  // The helpers below push into these arrays, so the test for errors has to come after all of
  // them.
  const result: ParsedManifest = { manifest: null, errors: [], warnings: [] };
  // A value of another type counts as absent: the author 7 becomes an empty text, without an
  // error.
  const text = (field: string): string => (typeof value[field] === 'string' ? value[field] : '');
  const texts = {
    id: text('id'),
    name: text('name'),
    version: text('version'),
    author: text('author'),
    description: text('description'),
    homepage: text('homepage'),
    icon: text('icon'),
    main: text('main') || 'main.js',
  };
  // The level and the lists only complete the type; checkTexts doesn't read them.
  checkTexts({ ...texts, apiLevel: 1, permissions: [], hosts: [] }, result);
  const apiLevel = readApiLevel(value.apiLevel, result.errors);
  const permissions = readPermissions(value.permissions, result);
  const hosts = readHosts(value.hosts, result.errors);
  // Hosts would have no effect without this permission. If it was listed already, sortPermissions
  // removes the second one.
  if (hosts.length > 0) permissions.push('network');
  if (result.errors.length === 0) {
    const version = texts.version || '0.0.0';
    result.manifest = { ...texts, version, apiLevel, permissions: sortPermissions(permissions), hosts };
  }
  return result;
}
