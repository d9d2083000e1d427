/** The manifest of a mission package, by which ATAK knows what is in the zip file. */
import { escapeXml } from '../formats/xml';

/**
 * Names what both functions of the manifest share: the writer takes it and the reader gives it
 * back, with texts unescaped. `entries` are paths within the zip file.
 */
export type PackageManifest = { uid: string; name: string; entries: string[] };

export const manifestPath = 'MANIFEST/manifest.xml';

export function writePackageManifest({ uid, name, entries }: PackageManifest): string {
  const parameter = (key: string, value: string) => `<Parameter name="${key}" value="${escapeXml(value)}"/>`;
  // The uid of an entry joins that of the package and its path, so equal paths in two packages
  // stay distinct: `u` and `objects.kml` give `u:objects.kml`.
  const contents = entries.flatMap((path) => [
    `    <Content ignore="false" zipEntry="${escapeXml(path)}">`,
    `      ${parameter('uid', `${uid}:${path}`)}`,
    '    </Content>',
  ]);
  return [
    '<MissionPackageManifest version="2">',
    '  <Configuration>',
    `    ${parameter('uid', uid)}`,
    `    ${parameter('name', name)}`,
    `    ${parameter('onReceiveDelete', 'false')}`,
    '  </Configuration>',
    '  <Contents>',
    ...contents,
    '  </Contents>',
    '</MissionPackageManifest>',
    '',
  ].join('\n');
}

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
/**
 * One pass over the text, so `&amp;lt;` becomes `&lt;` and not `<`. Numeric references stay as
 * they are.
 */
const unescapeXml = (text: string): string => text.replace(/&(amp|lt|gt|quot|apos);/g, (_, name) => entities[name]);

/** Other programs write manifests that an XML parser refuses, so this only looks for what it needs. */
export function readPackageManifest(text: string): PackageManifest {
  const start = text.indexOf('<Configuration');
  // Without a configuration the text to search is empty, and uid and name become empty strings
  // instead of failing.
  const configuration = start < 0 ? '' : text.slice(start).split('</Configuration>', 1)[0];
  const parameter = (key: string): string =>
    unescapeXml(configuration.match(new RegExp(`<Parameter\\s+name="${key}"\\s+value="([^"]*)"`))?.[1] ?? '');
  // The white space after `Content` keeps `<Contents>` out. Matching just the opening tag serves
  // entries with and without children.
  const contents = (text.match(/<Content\s[^>]*>/g) ?? []).filter((tag) => !/\signore="true"/.test(tag));
  return {
    uid: parameter('uid'),
    name: parameter('name'),
    entries: contents.flatMap((tag) => {
      const path = tag.match(/\szipEntry="([^"]*)"/)?.[1];
      return path === undefined ? [] : [unescapeXml(path)];
    }),
  };
}
