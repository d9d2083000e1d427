/** A web map service or tile address of the user's own. */
export type CustomSource = {
  id: string;
  name: string;
  url: string;
  /** In percent. */
  opacity: number;
  visible: boolean;
} & (
  | {
      kind: 'wms';
      /** `wmts` for addresses with `{z}`, `{x}` and `{y}`. */
      service: string;
      /** WMS layer names, separated by commas. */
      layers: string;
      format: string;
    }
  | { kind: 'wfs'; wfsType: string; wfsStyle: string }
);

/** Where the list of them is, in the browser's local storage. */
export const customSourcesKey = 'quarlith_custom_sources';
