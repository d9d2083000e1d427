/** A drone on the map: a quadcopter whose nose points along its heading. */
import { Marker } from 'maplibre-gl';
import { currentMap } from '../../map/map-view';
import { draw, html, svg } from '../../ui/markup';

const corners = [11, 29];

/** The heading in degrees. */
export function droneIconSvg(heading = 0) {
  const rotors = corners.flatMap((x) =>
    corners.map((y) => svg`<path d="M20 20L${x} ${y}" /><circle cx=${x} cy=${y} r="5" />`),
  );
  return html`
    <svg viewBox="0 0 40 40" width="40" height="40" aria-hidden="true">
      <g transform="rotate(${Math.round(heading) % 360} 20 20)" fill="none" stroke="#06b6d4" stroke-width="2.5">
        ${rotors}
        <circle cx="20" cy="20" r="4" fill="#06b6d4" />
        <path d="M20 15V4" stroke="#164e63" stroke-width="5" />
        <path d="M20 15V5" stroke="#ffffff" />
      </g>
    </svg>
  `;
}

export type DroneMarker = {
  show(position: { lat: number; lon: number; hdg: number }, label: string): void;
  remove(): void;
};

/** Draws nothing where there is no map. */
export function createDroneMarker(): DroneMarker {
  let marker: Marker | null = null;
  return {
    show({ lat, lon, hdg }, label) {
      const map = currentMap();
      if (!map) return;
      const element = marker?.getElement() ?? document.createElement('div');
      Object.assign(element, { title: label, ariaLabel: label, role: 'img' });
      draw(element, droneIconSvg(hdg));
      // It turns with the map, so that the nose points the right way on every one.
      marker ??= new Marker({ element, anchor: 'center', rotationAlignment: 'map' })
        .setLngLat([lon, lat])
        .addTo(map as never);
      marker.setLngLat([lon, lat]);
    },
    remove: () => marker?.remove(),
  };
}
