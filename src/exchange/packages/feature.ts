/** Map packages: the whole map in one file. */
export { exportMapPackage } from './export-package';
