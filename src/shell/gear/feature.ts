/** The pack list. */
export { exportGearCSV, exportGearJSON, importGearFile } from './gear-files';
export { closeGearForm, editGearItem, openGearAddForm, saveGearItem } from './gear-form';
export { clearGearChecks, closeGearPanel, deleteGearItem, filterGear, openGearPanel } from './gear-panel';
