/** Addresses of tiles that a server draws on request (ArcGIS map services and WMS), and what ArcGIS is told to draw. */
import { tileBounds3857 } from '../../archives/tile-maths';
import { services } from '../../core/services';

/** A service whose address is a text. */
export type ServiceName = {
  [Name in keyof typeof services]: (typeof services)[Name] extends string ? Name : never;
}[keyof typeof services];

/** Empty when this deployment doesn't have the service. */
export const serviceUrl = (name: ServiceName, path: string): string => services[name] && services[name] + path;

function tileBox(z: number, x: number, y: number): string {
  const { minX, minY, maxX, maxY } = tileBounds3857(z, x, y);
  return [minX, minY, maxX, maxY].join(',');
}

/** `drawing` is the JSON of `buildArcgisDynamicLayers`; with it, `layers` isn't sent. */
export function buildArcgisExportUrl(
  service: string,
  x: number,
  y: number,
  z: number,
  layers?: string | null,
  drawing?: string | null,
): string {
  const query = new URLSearchParams({
    bbox: tileBox(z, x, y),
    bboxSR: '3857',
    imageSR: '3857',
    size: '256,256',
    dpi: '96',
    format: 'png32',
    transparent: 'true',
    f: 'image',
  });
  if (drawing) query.set('dynamicLayers', drawing);
  else if (layers) query.set('layers', layers);
  return `${service.replace(/\/$/, '')}/export?${query}`;
}

export function buildWmsTileUrl(
  service: string,
  layers: string | undefined,
  format: string | undefined,
  z: number,
  x: number,
  y: number,
  { version, styles }: { version?: string; styles?: string } = {},
): string {
  const query = new URLSearchParams({
    SERVICE: 'WMS',
    REQUEST: 'GetMap',
    VERSION: version || '1.3.0',
    FORMAT: format || 'image/png',
    TRANSPARENT: 'true',
    CRS: 'EPSG:3857', // version 1.3
    SRS: 'EPSG:3857', // versions before it
    WIDTH: '256',
    HEIGHT: '256',
    BBOX: tileBox(z, x, y),
    LAYERS: layers || '',
    STYLES: styles || '',
  });
  return `${service}${service.includes('?') ? '&' : '?'}${query}`;
}

// What ArcGIS draws

type ArcgisColor = [red: number, green: number, blue: number, alpha: number];

/** `color` is `#rrggbb`, `alpha` 0 to 255. */
function arcgisColor(color: string, alpha: number): ArcgisColor {
  const value = Number.parseInt(color.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255, alpha];
}

export const esriLineSymbol = (color: string, width: number, style = 'esriSLSSolid', alpha = 255) => ({
  type: 'esriSLS',
  style,
  color: arcgisColor(color, alpha),
  width,
});

export const esriFillSymbol = (
  fillColor: string,
  outlineColor: string,
  outlineWidth: number,
  fillAlpha: number,
  outlineStyle = 'esriSLSSolid',
) => ({
  type: 'esriSFS',
  style: 'esriSFSSolid',
  color: arcgisColor(fillColor, fillAlpha),
  outline: esriLineSymbol(outlineColor, outlineWidth, outlineStyle),
});

export const esriMarkerSymbol = (color: string, size: number, outlineColor = '#ffffff') => ({
  type: 'esriSMS',
  style: 'esriSMSCircle',
  color: arcgisColor(color, 235),
  size,
  outline: esriLineSymbol(outlineColor, 0.6),
});

export const esriTextSymbol = (color: string, size: number) => ({
  type: 'esriTS',
  color: arcgisColor(color, 255),
  haloColor: arcgisColor('#ffffff', 225),
  haloSize: 1,
  font: { family: 'Arial', size, weight: 'bold' },
});

export type ArcgisRow = readonly [sublayer: number, symbol: object, labelSymbol?: object, labelField?: string];

/** What a map service draws in place of its own style: one definition for each sublayer. */
export const buildArcgisDynamicLayers = (rows: readonly ArcgisRow[]) =>
  rows.map(([id, symbol, labelSymbol, labelField]) => ({
    id,
    source: { type: 'mapLayer', mapLayerId: id },
    drawingInfo: {
      renderer: { type: 'simple', symbol },
      showLabels: Boolean(labelSymbol),
      ...(labelSymbol && {
        labelingInfo: [
          {
            labelExpression: `[${labelField}]`,
            labelPlacement: 'esriServerPointLabelPlacementAboveCenter',
            symbol: labelSymbol,
            minScale: 0,
            maxScale: 0,
          },
        ],
      }),
    },
  }));
