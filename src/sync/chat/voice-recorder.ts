/**
 * Records a voice note. One that couldn't be sent, or that was cut off when the panel closed, waits for the user to send
 * or drop it.
 */
import { encodeBase64 } from '../../core/base64';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import { showToast } from '../../ui/toasts';
import type { ChatMessage } from '../links/chat-message';
import { isTeamSyncConnected } from '../session/team-session';
import { createChatMessage, sendMessage } from './send-chat';

const containers = ['audio/webm;codecs=opus', 'audio/ogg;codecs=opus', 'audio/webm', 'audio/ogg'];
const bitsPerSecond = 32_000;
const sliceTime = 500; // ms
const longestNote = 60_000; // ms

type Recording = { recorder: MediaRecorder; startedAt: number; chunks: Blob[]; isDropped: boolean; isKept: boolean };

const state = moduleState(() => ({
  /** The browser asks for the microphone. */
  asking: null as AbortController | null,
  recording: null as Recording | null,
  /** Recorded, not sent. */
  waiting: null as ChatMessage | null,
  timers: [] as ReturnType<typeof setTimeout>[],
}));

export const recordingListeners = createListeners('chat-recording');

export const isAskingForMicrophone = (): boolean => state.asking !== null;

/** Null while there is neither a recording nor a note that waits. */
export function currentNote(): { seconds: number; isWaiting: boolean } | null {
  const { recording, waiting } = state;
  if (waiting) return { seconds: waiting.duration, isWaiting: true };
  return recording && { seconds: (Date.now() - recording.startedAt) / 1000, isWaiting: false };
}

export async function toggleChatRecord(): Promise<void> {
  if (currentNote()) stopChatRecord();
  else await startRecording();
}

async function startRecording(): Promise<void> {
  if (state.asking) return;
  if (!isTeamSyncConnected()) {
    showToast(translateText('Join a sync session first'), { type: 'warn' });
    return;
  }
  const asking = new AbortController();
  state.asking = asking;
  recordingListeners.tell();
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    if (asking.signal.aborted) releaseMicrophone(stream);
    else record(stream);
  } catch (error) {
    recordError(error, 'chat-microphone', 'warn');
    showToast(translateText('Mic unavailable: {error}', { error: errorText(error) }), { type: 'error' });
  } finally {
    state.asking = null;
    recordingListeners.tell();
  }
}

function releaseMicrophone(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

function record(stream: MediaStream): void {
  const mimeType = containers.find((type) => MediaRecorder.isTypeSupported(type));
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: bitsPerSecond, ...(mimeType && { mimeType }) });
  const recording: Recording = { recorder, startedAt: Date.now(), chunks: [], isDropped: false, isKept: false };
  state.recording = recording;
  recorder.ondataavailable = ({ data }) => void recording.chunks.push(data);
  recorder.onstop = () => {
    releaseMicrophone(stream);
    void finish(recording);
  };
  recorder.start(sliceTime);
  state.timers = [setTimeout(stopChatRecord, longestNote), setInterval(recordingListeners.tell, sliceTime)];
  recordingListeners.tell();
}

/** The recorder tells its last part, and then that it has stopped. */
function stopRecorder(changes: Partial<Recording>): void {
  if (!state.recording || state.recording.recorder.state === 'inactive') return;
  Object.assign(state.recording, changes);
  state.recording.recorder.stop();
}

async function finish(recording: Recording): Promise<void> {
  for (const timer of state.timers) clearTimeout(timer);
  const { recorder, startedAt, chunks, isDropped, isKept } = recording;
  const duration = Math.round((Date.now() - startedAt) / 100) / 10;
  if (!isDropped) {
    const [mimeType] = (recorder.mimeType || 'audio/webm').split(';');
    const bytes = new Uint8Array(await new Blob(chunks).arrayBuffer());
    state.waiting = createChatMessage('audio', await encodeBase64(bytes), { mimeType, duration });
  }
  state.recording = null;
  if (!isDropped && !isKept) sendWaiting();
  recordingListeners.tell();
}

function sendWaiting(): void {
  const note = state.waiting;
  if (!note) return;
  if (sendMessage({ ...note, ts: Date.now() })) state.waiting = null;
  else
    showToast(translateText('The voice message could not be sent. Send it again when the team is in reach.'), {
      type: 'warn',
    });
}

/** Sends what was recorded. */
export function stopChatRecord(): void {
  if (state.waiting) sendWaiting();
  else stopRecorder({});
  recordingListeners.tell();
}

export function cancelChatRecord(): void {
  state.waiting = null;
  stopRecorder({ isDropped: true });
  recordingListeners.tell();
}

/** Nobody is recorded without seeing it: for when the panel closes. */
export function pauseChatRecord(): void {
  state.asking?.abort();
  stopRecorder({ isKept: true });
}
