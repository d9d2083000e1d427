/** What users can tell support about the app and its map. */
export { openAppDiagnostics } from './app-diagnostics';
export { getQuarlMapDiagnostics } from './map-report';
