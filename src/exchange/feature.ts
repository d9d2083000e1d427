/** Map items from files, and into them. */
export { exportCSV, exportGPX, exportKML, exportMap } from './export-files';
export { objectToGeoJsonFeature } from './formats/write-geojson';
export { handleImport, importMap } from './import-file';
