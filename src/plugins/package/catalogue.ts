/** The catalogue lists the plugins that anyone may install, and those that were taken down. */
import { errorText } from '../../core/error-text';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { isRecord } from '../../core/is-record';
import { anySignal, parseUrl } from '../../core/older-browsers';
import { services } from '../../core/services';
import { limitSilence } from '../../core/silence-limit';
import { BESIDE_WORKER } from '../../core/tile-caches';
import { untilStopped } from '../../core/timing';
import { comparePluginVersions } from './manifest';

export type PluginLicense = { kind: 'open' | 'proprietary'; name: string; source: string };

/** The entries come from strangers: only their types are sure. */
export type PluginCatalogEntry = {
  id: string;
  name: string;
  /** Of the package. */
  url: string;
  version: string;
  description: string;
  icon: string;
  permissions: string[];
  hosts: string[];
  author: string;
  community: boolean;
  license: PluginLicense | null;
  /** Of the package, as hexadecimal digits; empty when none was published. */
  sha256: string;
};

/** Kept with a plugin that came from the catalogue. */
export type CatalogOrigin = Pick<PluginCatalogEntry, 'community' | 'url' | 'sha256' | 'author' | 'license'> & {
  catalog: true;
};

export type PluginCatalog = {
  entries: PluginCatalogEntry[];
  /** The ids of those that were taken down; null when the list doesn't tell. */
  revoked: string[] | null;
};

type Fetch = typeof fetch;

// Milliseconds
const reportTime = 60_000;
/** On a slow line, the first answer can take 12 s. */
const longestSilence = 15_000;

/** The name of the error when a server says nothing. */
const silent = 'TimeoutError';

const readText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';
const readTexts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];

function readLicense(value: unknown): PluginLicense | null {
  if (!isRecord(value)) return null;
  const source = readText(value.source);
  return {
    kind: value.kind === 'open' ? 'open' : 'proprietary',
    name: readText(value.name),
    source: /^https:\/\//i.test(source) ? source : '',
  };
}

function readEntry(value: unknown, address: string): PluginCatalogEntry[] {
  if (!isRecord(value)) return [];
  const { id, name, file } = value;
  if (typeof id !== 'string' || typeof name !== 'string' || typeof file !== 'string') return [];
  const url = parseUrl(file, address)?.href;
  if (!url) return []; // the others can still be installed and taken down
  return [
    {
      id,
      name,
      url,
      version: readText(value.version),
      description: readText(value.description),
      icon: readText(value.icon) || 'extension',
      permissions: readTexts(value.permissions),
      hosts: readTexts(value.hosts),
      author: readText(value.author),
      community: value.community === true,
      license: readLicense(value.license),
      // A damaged one stays, so that no package fits it.
      sha256: String(value.sha256 ?? '').toLowerCase(),
    },
  ];
}

/** The packages' addresses can be relative to the catalogue's own. */
export function parsePluginCatalog(catalog: unknown, address = services.pluginCatalogue): PluginCatalogEntry[] {
  const plugins = isRecord(catalog) && Array.isArray(catalog.plugins) ? catalog.plugins : [];
  return plugins.flatMap((plugin) => readEntry(plugin, address));
}

/** Null when the list can't take plugins down. An empty list lifts what earlier ones said. */
export function catalogRevokedIds(catalog: unknown): string[] | null {
  if (!isRecord(catalog) || catalog.community !== true || !Array.isArray(catalog.revoked)) return null;
  return readTexts(catalog.revoked);
}

/**
 * Past the service worker and every cache: an old list would bring back what was taken down. The answer may take its time,
 * as long as something comes. `describe` says what has failed, with the status of the answer or that there was none.
 */
export async function fetchAnew<Result>(
  request: Fetch,
  url: string,
  read: (answer: Response) => Promise<Result>,
  describe: (status: number | string) => string,
  { signal, ...options }: RequestInit = {},
): Promise<Result> {
  const silence = limitSilence(longestSilence, () => new DOMException(describe(translateText('no answer')), silent));
  const stop = anySignal(signal, silence.signal);
  const ask = async (): Promise<Result> => {
    const address = url.replace(/#.*/, '') + BESIDE_WORKER;
    const answer = await request(address, { cache: 'no-store', ...options, signal: stop });
    silence.begin();
    if (!answer.ok) throw new Error(describe(answer.status));
    return read(new Response(answer.body && silence.follow(answer.body)));
  };
  silence.begin();
  return untilStopped(ask(), stop).finally(silence.end);
}

const fetchList = (request: Fetch, url: string): Promise<string> =>
  fetchAnew(
    request,
    url,
    (answer) => answer.text(),
    (status) => translateText('The plugin list could not be loaded ({status}).', { status }),
  );

/** When the default catalogue can't be had, the plain index takes its place. */
export async function fetchPluginCatalog(request: Fetch, address = services.pluginCatalogue): Promise<PluginCatalog> {
  const { pluginIndex, pluginCatalogue } = services;
  const hasIndex = address === pluginCatalogue && pluginIndex !== '';
  if (!address && !hasIndex) throw new Error('This app has no plugin list.');
  if (address) {
    const text = await fetchList(request, address).catch((error) => {
      const isSilent = error.name === silent && parseUrl(address)?.host === parseUrl(pluginIndex)?.host;
      if (!hasIndex || isSilent) throw error;
    });
    if (text !== undefined) {
      const catalog = JSON.parse(text);
      return { entries: parsePluginCatalog(catalog, address), revoked: catalogRevokedIds(catalog) };
    }
  }
  const index = JSON.parse(await fetchList(request, pluginIndex));
  return { entries: parsePluginCatalog(index, pluginIndex), revoked: null };
}

export const catalogOrigin = ({ community, url, sha256, author, license }: PluginCatalogEntry): CatalogOrigin => ({
  catalog: true,
  community,
  url,
  sha256,
  author,
  license,
});

export function catalogButtonState(
  { version }: PluginCatalogEntry,
  installedVersion?: string,
): 'install' | 'update' | 'installed' {
  if (installedVersion === undefined) return 'install';
  return comparePluginVersions(installedVersion, version) < 0 ? 'update' : 'installed';
}

export async function sha256Hex(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}

export type CatalogSyncOptions = {
  /** Answers the names of the plugins that it has turned off. */
  applyRevocations(ids: string[]): string[];
  updateFromCatalog(entries: PluginCatalogEntry[]): Promise<unknown>;
  fetch: Fetch;
  log(text: string): void;
  url?: string;
  allowed?(): boolean;
  onRevoked?(names: string[]): void;
  intervalMs?: number;
  firstDelayMs?: number;
};

/** Checks the catalogue again and again: first what was taken down, then what is newer. */
export function createCatalogSync({
  applyRevocations,
  updateFromCatalog,
  fetch,
  log,
  url = services.pluginCatalogue,
  allowed = () => true,
  onRevoked,
  intervalMs = 6 * 3600_000,
  firstDelayMs = 20_000,
}: CatalogSyncOptions) {
  let isRunning = false;
  let timers: ReturnType<typeof setTimeout>[] = [];

  async function check(): Promise<void> {
    const { entries, revoked } = await fetchPluginCatalog(fetch, url);
    const names = revoked ? applyRevocations(revoked) : [];
    if (names.length > 0) onRevoked?.(names);
    await updateFromCatalog(entries);
  }

  /** Tells whether the check was made. */
  async function run(): Promise<boolean> {
    if (isRunning || !url || !allowed()) return false;
    isRunning = true;
    try {
      await check();
      return true;
    } catch (error) {
      log(`The plugin list could not be checked: ${errorText(error)}`);
      return false;
    } finally {
      isRunning = false;
    }
  }

  function stop(): void {
    timers.forEach(clearTimeout); // ends intervals too
    timers = [];
  }

  function start(): void {
    stop();
    timers = [setTimeout(run, firstDelayMs), setInterval(run, intervalMs)];
  }

  return { run, start, stop };
}

export const reportReasons = new Map([
  ['security', markForTranslation('It is unsafe or takes data it should not')],
  ['impersonation', markForTranslation('It pretends to be someone else')],
  ['inappropriate', markForTranslation('It is offensive or inappropriate')],
  ['broken', markForTranslation('It does not work')],
  ['other', markForTranslation('Something else')],
]);

/** `token` is that of the signed-in user. */
export async function reportPlugin(
  request: Fetch,
  id: string,
  reason: string,
  note = '',
  token: string | null = null,
): Promise<true> {
  const response = await request(`${services.account}/v1/plugins/${encodeURIComponent(id)}/report`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify({ reason, note }),
    signal: AbortSignal.timeout(reportTime),
  });
  if (response.ok) return true;
  throw new Error(translateText('The report could not be sent ({status}).', { status: response.status }));
}
