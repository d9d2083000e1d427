/** Plays voice notes, one at a time and each from its start. */
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { showToast } from '../../ui/toasts';
import { chatHistory, chatListeners } from './chat-history';

const state = moduleState(() => ({ id: '', audio: undefined as HTMLAudioElement | undefined }));

export const isPlaying = (id: string): boolean => state.id === id;

export function stopChatAudio(): void {
  state.audio?.pause();
  Object.assign(state, { id: '', audio: undefined });
  chatListeners.tell();
}

/** A second press on a note that plays stops it. */
export async function playChatAudio(id: string): Promise<void> {
  const wasPlaying = isPlaying(id);
  stopChatAudio();
  const note = chatHistory().find((message) => message.id === id && message.type === 'audio');
  if (wasPlaying || !note) return;
  const audio = new Audio(`data:${note.mimeType};base64,${note.content}`);
  Object.assign(state, { id, audio });
  chatListeners.tell();
  const end = (): void => {
    if (state.audio === audio) stopChatAudio();
  };
  audio.onended = end;
  try {
    await audio.play();
  } catch (error) {
    if (state.audio !== audio) return; // stopped before it began
    end();
    const message = audio.error
      ? translateText('Audio playback failed')
      : translateText('Playback error: {error}', { error: errorText(error) });
    showToast(message, { type: 'error' });
  }
}
