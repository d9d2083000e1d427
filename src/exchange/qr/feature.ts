/** Handing a saved map to another phone through its camera. */
export { cancelMapScan, scanMapQR } from './scan-map';
export { closeMapQR, shareMapQR, toggleMapQRPause } from './share-map';
