/** Lets the user choose and write the bands of the terrain colouring. */
import { translateOnRead, translateText } from '../../core/i18n/translation';
import type { TerrainBandSpec } from '../../core/settings/settings';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { qPrompt, showChooser } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { setTerrainBands, toggleTerrainBands } from './slope-layers';
import { currentTerrainBands, TERRAIN_BAND_PRESETS } from './terrain-bands';
import { readBands, unitOf, writeBands } from './terrain-bands-text';

type Variable = TerrainBandSpec['variable'];

const bandTitles = translateOnRead<Record<Variable, string>>({
  elevation: 'Elevation bands',
  slope: 'Slope bands',
  aspect: 'Aspect (north / east / south / west)',
});

async function askForBands(): Promise<TerrainBandSpec | null> {
  const current = currentTerrainBands();
  const { variable } = current;
  const { unit } = unitOf(variable);
  const text = await qPrompt(
    `Bands separated by ; as from-to color (${unit}), e.g. 0-1000 #1a9850; 1000-2000 #fee08b`,
    {
      title: bandTitles[variable],
      okLabel: translateText('Apply'),
      defaultValue: writeBands(current).replaceAll('; ', ';\n'),
      lines: 5,
    },
  );
  if (text === null) return null;
  const bands = readBands(text, variable);
  if (bands.bands.length > 0) return bands;
  const message = translateText('No bands understood — use lines like 0-1000 #1a9850');
  showToast(message, { type: 'warn', duration: 4000 });
  return null;
}

export async function editTerrainBands(): Promise<void> {
  const choice = await showChooser<Variable | 'current'>({
    title: translateText('Custom terrain coloring'),
    subtitle: translateText('Start from a preset, then change any band'),
    options: [
      { label: bandTitles.elevation, icon: 'terrain', value: 'elevation' },
      { label: bandTitles.slope, icon: 'terrain', value: 'slope' },
      { label: bandTitles.aspect, icon: 'bearing', value: 'aspect' },
      { label: translateText('Edit the current bands…'), icon: 'edit', value: 'current' },
    ],
  });
  if (!choice) return;
  const spec = choice === 'current' ? await askForBands() : TERRAIN_BAND_PRESETS[choice];
  if (!spec) return;
  setTerrainBands(spec);
  if (!isOverlayOnMap('terrainBands')) await toggleTerrainBands(true);
}
