/** The two sliders for the zoom levels of a download. The value of each stands beside it, in the element `{id}Val`. */

/** The ids of the sliders. */
export type ZoomSliders = { min: string; max: string };

const sliderOf = (id: string): HTMLInputElement => document.getElementById(id) as HTMLInputElement;

export function setZoomSliders({ min, max }: ZoomSliders, values: { min: number; max: number; top: number }): void {
  sliderOf(min).value = String(values.min);
  sliderOf(max).max = String(values.top); // before the value, which it limits
  sliderOf(max).value = String(values.max);
}

/** The maximum is never below the minimum, and neither above the highest zoom that there is. */
export function readZoomSliders({ min, max }: ZoomSliders, topZoom: number): { minZoom: number; maxZoom: number } {
  const [minSlider, maxSlider] = [sliderOf(min), sliderOf(max)];
  const minZoom = Math.min(topZoom, Number.parseInt(minSlider.value, 10));
  const maxZoom = Math.min(topZoom, Math.max(minZoom, Number.parseInt(maxSlider.value, 10)));
  maxSlider.max = String(topZoom);
  for (const [slider, zoom] of [
    [minSlider, minZoom],
    [maxSlider, maxZoom],
  ] as const) {
    slider.value = String(zoom);
    const label = document.getElementById(`${slider.id}Val`);
    if (label) label.textContent = String(zoom);
  }
  return { minZoom, maxZoom };
}
