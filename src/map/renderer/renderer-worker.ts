/** Tells the renderer where its worker is, and starts it while the page is still starting. Imported before any other module. */
import { prewarm, setWorkerUrl } from 'maplibre-gl';
import workerUrl from './tile-worker?worker&url';

setWorkerUrl(workerUrl);
prewarm();
