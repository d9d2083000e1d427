/** The database of the offline maps. All its stores are named here, so that one upgrade makes them. */
import { kvStore } from '../core/storage/key-value-store';

const openStore = (storeName: string) => kvStore.createInstance({ name: 'quarlith', storeName });

/** Each archive's record, by id. */
export const archiveStore = openStore('offline_archives');
/** Small values about the archives that come with the app. */
export const archiveFlagStore = openStore('offline_archive_flags');
export const downloadJobStore = openStore('download_jobs');
/** Size and last use of each cached tile, by its address. */
export const tileUseStore = openStore('tile_lru');
