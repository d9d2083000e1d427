/**
 * A worker that notes which plugin has frozen the page: one whose code has run for long, and hasn't ended. The note is
 * written into a file that is open by then, since in WebKit all other storage is reached by way of the page. When the page
 * answers again, the note goes: a phone that slept didn't freeze.
 */
import { moduleState } from '../../core/module-state';
import { type AccessHandle, openAccessHandle } from '../../core/storage/private-file';
import { openNoteFolder } from './call-notes';

/** In milliseconds: a page that is only busy comes back before. */
const patience = 10_000;
/** In bytes: a file that has its size already can be written without asking for room. */
const longestId = 64;

const state = moduleState(() => ({
  file: undefined as AccessHandle | undefined,
  noted: '',
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

function note(id: string): void {
  state.noted = id;
  state.file?.write(new TextEncoder().encode(id.padEnd(longestId)), { at: 0 });
  state.file?.flush();
}

/** Hears which plugin's code runs now; an empty text when none does. */
addEventListener('message', ({ data: id }: MessageEvent<string>) => {
  clearTimeout(state.timer);
  if (state.noted) note('');
  if (id) state.timer = setTimeout(note, patience, id);
});

/** The worker has the name of its page. */
async function openNote(): Promise<void> {
  const folder = await openNoteFolder();
  state.file = await openAccessHandle(await folder.getFileHandle(self.name, { create: true }));
  note('');
}

openNote().catch(() => {}); // this browser has no such files: then only the start of plugins is watched
