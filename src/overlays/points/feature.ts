/** The points of interest that the user keeps on the device. */
export { gatherPoiRegion } from './gather';
export { exportPoiData, importPoiData } from './poi-file';
