/** The overlays that can be laid over the map, each with its switch. */
import { isCatalogLayerHidden } from '../../map/basemaps/base-select';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { renderOverlayCatalog } from '../../map/picker/stack-hooks';
import { draw, html } from '../../ui/markup';
import { switchGroup } from '../layer-switch';
import { toggleOverlayCatalog } from './add-overlay';
import { isOfferedNow, listOverlayGroups } from './overlay-groups';

export function drawOverlaySwitches(): void {
  const groups = listOverlayGroups()
    .map(({ label, items }) => ({
      label,
      items: items.filter(({ key }) => isOfferedNow(key) && !isCatalogLayerHidden(`ov:${key}`)),
    }))
    .filter(({ items }) => items.length > 0);
  const switching = { isOn: isOverlayOnMap, toggle: toggleOverlayCatalog };
  draw('overlayCatalog', html`${groups.map((group) => switchGroup(group, switching))}`);
}

renderOverlayCatalog.connect(drawOverlaySwitches);
