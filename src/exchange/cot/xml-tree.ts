/** Reads XML into elements, in pages, workers and Node alike. What it reads comes from strangers. */
import { XMLParser, XMLValidator } from 'fast-xml-parser';
import { escapeXml } from '../formats/xml';

export type XmlElement = {
  attributes: Readonly<Record<string, string>>;
  text: string;
  /** By name, in the order of their first occurrence. */
  children: ReadonlyMap<string, XmlElement[]>;
};

type Parsed = { [name: string]: Parsed[] } & { '@'?: Record<string, unknown>; '#'?: string };

const parser = new XMLParser({
  ignoreAttributes: false,
  attributesGroupName: '@',
  attributeNamePrefix: '',
  allowBooleanAttributes: true,
  textNodeName: '#',
  alwaysCreateTextNode: true,
  isArray: (_name, _path, _isLeaf, isAttribute) => !isAttribute,
  parseTagValue: false,
  parseAttributeValue: false,
  htmlEntities: true, // for numbered characters such as `&#39;`
  ignoreDeclaration: true,
  ignorePiTags: true,
});

function toElement({ '@': attributes = {}, '#': text = '', ...children }: Parsed): XmlElement {
  return {
    attributes: Object.fromEntries(Object.entries(attributes).map(([name, value]) => [name, String(value)])),
    text,
    children: new Map(Object.entries(children).map(([name, list]) => [name, list.map(toElement)])),
  };
}

/**
 * An element around all that the text holds, which can be several elements. Throws where the text isn't well formed;
 * `allowBooleanAttributes` lets attributes without a value pass.
 */
export function readXml(text: string, options: { allowBooleanAttributes?: boolean } = {}): XmlElement {
  const whole = `<all>${text.replace(/^\s*<\?xml[^>]*\?>/, '')}</all>`;
  const validity = XMLValidator.validate(whole, options);
  if (validity !== true) throw new Error(validity.err.msg);
  return toElement((parser.parse(whole) as { all: [Parsed] }).all[0]);
}

export const findChild = (element: XmlElement | undefined, name: string): XmlElement | undefined =>
  element?.children.get(name)?.[0];

/** Undefined where the element or the attribute is missing. */
export const attributeOf = (element: XmlElement | undefined, name: string): string | undefined =>
  element && Object.hasOwn(element.attributes, name) ? element.attributes[name] : undefined;

/** An element as text. `content` is XML already. */
export function writeElement(name: string, attributes: Record<string, unknown>, content = ''): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapeXml(value)}"`);
  return `<${name}${written.join('')}${content ? `>${content}</${name}>` : '/>'}`;
}

export const writeText = (name: string, text: unknown, attributes = {}): string =>
  writeElement(name, attributes, escapeXml(text));

/** The elements in this one, as text that reads back the same. */
export const writeChildren = ({ children }: XmlElement): string =>
  [...children].flatMap(([name, elements]) => elements.map((element) => writeWhole(name, element))).join('');

const writeWhole = (name: string, element: XmlElement): string =>
  writeElement(name, element.attributes, escapeXml(element.text) + writeChildren(element));
