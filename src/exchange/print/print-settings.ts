/** What the user has chosen for printed sheets. It lasts until the page closes. */
import { moduleState } from '../../core/module-state';
import type { GridKind } from './sheet-grid';

type PaperKey = keyof typeof paperSizes;

export type PrintSettings = {
  paper: PaperKey;
  orient: 'portrait' | 'landscape';
  /** A denominator, or `fit` for the resolution of the map view. */
  scale: number | 'fit' | 'custom';
  /** The denominator as it was typed. */
  custom: string;
  dpi: number;
  grid: GridKind;
  gridColor: string;
  titleblock: boolean;
  scalebar: boolean;
  north: boolean;
  ticks: boolean;
  legend: boolean;
  decl: boolean;
  /** As typed. The panel shows the map's title until then. */
  title: string;
  preparedBy: string;
};

/** Upright, in inches. */
export const paperSizes = {
  letter: [8.5, 11],
  legal: [8.5, 14],
  tabloid: [11, 17],
  a4: [8.27, 11.69],
  a3: [11.69, 16.54],
  arch_c: [18, 24],
  arch_d: [24, 36],
  a2: [16.54, 23.39],
  a1: [23.39, 33.11],
  a0: [33.11, 46.81],
} as const;

const usualScale = 24_000;
const largestScale = 500;

const state = moduleState(
  (): PrintSettings => ({
    paper: 'letter',
    orient: 'portrait',
    scale: usualScale,
    custom: '',
    dpi: 200,
    grid: 'utm',
    gridColor: '#1b1b1b',
    titleblock: true,
    scalebar: true,
    north: true,
    ticks: true,
    legend: true,
    decl: true,
    title: '',
    preparedBy: '',
  }),
);

export const printSettings = (): Readonly<PrintSettings> => state;

export const changePrintSettings = (changes: Partial<PrintSettings>): void => void Object.assign(state, changes);

/** Null where the sheet keeps the resolution of the map view. */
export function scaleDenominator({ scale, custom }: Pick<PrintSettings, 'scale' | 'custom'>): number | null {
  if (scale === 'fit') return null;
  if (scale !== 'custom') return scale;
  return Math.max(largestScale, Number(custom.replace(/\D/g, '')) || usualScale);
}
