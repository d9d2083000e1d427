/** Recording tracks. */
import { takeOverRecordings } from './track-recording';

export { startTrackRecording, stopTrackRecording, toggleTrackFromMenu } from './track-recording';

/**
 * Returns at once; the takeover goes on by itself.
 */
export const start = (): void => void takeOverRecordings();
