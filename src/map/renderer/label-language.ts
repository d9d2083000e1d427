/**
 * Place names of vector basemaps in the first of the browser's languages that map data commonly has. The language of
 * the app's own texts doesn't matter here.
 */
import type { ExpressionSpecification, LayerSpecification, StyleSpecification } from 'maplibre-gl';
import { currentMap, type MapView } from '../map-view';

/** "local" is the name in the language of the place. */
export const labelLanguages = ['local', 'en', 'de', 'fr', 'es', 'it', 'pt', 'nl', 'pl', 'ru', 'uk'];

const isForeignLanguage = (code: string): boolean => code !== 'local' && labelLanguages.includes(code);

export function pickLabelLanguage(preferences: string | readonly string[]): string {
  const codes = [preferences].flat().map((tag) => tag.split(/[-_]/)[0].trim().toLowerCase());
  return codes.find(isForeignLanguage) ?? 'local';
}

export const labelTextExpression = (code: string): ExpressionSpecification =>
  isForeignLanguage(code)
    ? ['coalesce', ['get', `name:${code}`], ['get', `name_${code}`], ['get', 'name']]
    : ['get', 'name'];

/** `name`, or a name with its language and perhaps region or script: `name_en`, `name:zh-Hant`. */
const nameField = 'name(?:[:_][a-z]{2,3}(?:-[A-Za-z]{2,4})?)?';
const nameFieldKey = new RegExp(`^${nameField}$`);
const nameFieldPlaceholder = new RegExp(`\\{${nameField}\\}`);

/** Whether the text of a label shows a place name, as a template such as `{name}` or as an expression. */
export function isNameTextField(value: unknown): boolean {
  if (typeof value === 'string') return nameFieldPlaceholder.test(value);
  if (!Array.isArray(value)) return false;
  if (value[0] === 'get') return typeof value[1] === 'string' && nameFieldKey.test(value[1]);
  return value.some(isNameTextField);
}

const showsNames = (layer: LayerSpecification): boolean =>
  layer.type === 'symbol' && isNameTextField(layer.layout?.['text-field']);

function preferredLabelLanguage(): string {
  const { languages, language } = navigator;
  return pickLabelLanguage(languages?.length ? languages : (language ?? []));
}

/** For labels that are made here. */
export const preferredName = (): ExpressionSpecification => labelTextExpression(preferredLabelLanguage());

/** Done before the style is on the map, this spares the renderer a second look at every tile. */
export function translateStyleLabels(style: StyleSpecification): StyleSpecification {
  const text = preferredName();
  const translate = (layer: LayerSpecification) =>
    showsNames(layer) ? ({ ...layer, layout: { ...layer.layout, 'text-field': text } } as LayerSpecification) : layer;
  return { ...style, layers: style.layers.map(translate) };
}

/**
 * Returns how many layers were changed. Those of style tweaks are made in the right language, and some of their texts tell
 * more than the name.
 */
export function applyLabelLanguage(map: MapView | null, code: string): number {
  let changed = 0;
  for (const layer of map?.getStyle()?.layers ?? []) {
    if (!showsNames(layer) || layer.id.startsWith('ql-')) continue;
    try {
      map?.setLayoutProperty(layer.id, 'text-field', labelTextExpression(code));
      changed++;
    } catch {
      // This layer keeps its label; the others still change.
    }
  }
  return changed;
}

export const applyPreferredLabelLanguage = (): number => applyLabelLanguage(currentMap(), preferredLabelLanguage());
