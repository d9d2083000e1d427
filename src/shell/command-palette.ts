/** A list of the app's tools and panels that opens with Ctrl+K, is searched by typing and runs the chosen row. */
import { foldText } from '../core/i18n/search-text';
import { translateText } from '../core/i18n/translation';
import { moduleState } from '../core/module-state';
import { draw, html, icon, nothing } from '../ui/markup';
import { runPageAction } from '../ui/page-actions';
import { isAvailable, menuEntries } from './menu-entries';
import { pluginLaunchers } from './palette-hooks';
import './command-palette.css';

export type PaletteAction = { label: string; icon: string; run: () => unknown; key?: string };

/**
 * `shown` is the filtered list, and `active` and the rows' handlers are positions in it.
 * `focusedBefore` gets the focus back when the palette closes.
 */
const state = moduleState(() => ({
  shown: [] as PaletteAction[],
  active: 0,
  focusedBefore: null as Element | null,
}));

/** Made anew each time, in the language and with the plugins of the moment. */
export function buildPaletteActions(): PaletteAction[] {
  const launchers = pluginLaunchers().map(({ label, run }) => ({ label, icon: 'extension', run }));
  return Object.entries(menuEntries()).flatMap(([id, entry]) => {
    if (!entry.palette || !isAvailable(entry)) return [];
    const { icon, label, call, palette } = entry;
    // `palette` is spread last, so what it holds replaces the entry's own icon, label or action in
    // this list.
    const row = { icon, label, run: () => runPageAction(...call), ...palette };
    // Launchers hang on the plugins row: when that entry is left out above, they are left out with
    // it.
    return id === 'plugins' ? [row, ...launchers] : [row];
  });
}

/** Whether the text has the letters of the query in their order, with others between them or not. */
export function matchesQuery(text: string, query: string): boolean {
  // "ml" in "map layers": m is found at 0, the search goes on from 1 and finds l at 4. An empty
  // query matches every text.
  let from = 0;
  for (const letter of query) {
    const index = text.indexOf(letter, from);
    if (index < 0) return false;
    // A letter outside the basic plane is two units long, so adding 1 could land in its middle.
    from = index + letter.length;
  }
  return true;
}

export function filterPalette(query: string): void {
  // Query and label are folded in the same way, or they could not be compared letter by letter.
  const letters = foldText(query.trim());
  state.shown = buildPaletteActions().filter(({ label }) => matchesQuery(foldText(label), letters));
  // The old position means nothing in the new list, so the first row becomes active. This call
  // also draws the rows.
  setPaletteActive(0);
}

/**
 * Redraws the whole list. The index isn't checked here: callers keep it within `shown`, or pass 0
 * when that is empty.
 */
export function setPaletteActive(index: number): void {
  state.active = index;
  const rows = state.shown.map(
    (action, position) => html`
      <div
        id="cmdk-item-${position}"
        class="cmdk-item ui-row ${position === index ? 'active' : ''}"
        role="option"
        aria-selected=${position === index}
        @click=${() => runPaletteAction(position)}
        @mousemove=${() => state.active === position || setPaletteActive(position)}
      >
        ${icon(action.icon)}<span class="ui-row-text">${action.label}</span>
        ${action.key ? html`<kbd class="cmdk-hint">${action.key}</kbd>` : nothing}
      </div>
    `,
  );
  const isEmpty = rows.length === 0;
  draw('cmdkList', html`${isEmpty ? html`<p class="cmdk-empty">${translateText('No matching action')}</p>` : rows}`);
  // The focus stays in the field, so this attribute tells assistive technology which row is
  // active; the id must match that of the row.
  document.getElementById('cmdkInput')?.setAttribute('aria-activedescendant', isEmpty ? '' : `cmdk-item-${index}`);
}

export function runPaletteAction(index: number): void {
  // Undefined when nothing matched: Enter then just closes the palette.
  const action = state.shown[index];
  closeCommandPalette();
  if (!action) return;
  // The action starts after closing has given the focus back, so the focus doesn't move away from
  // what the action opens.
  setTimeout(async () => {
    try {
      // Awaited so that a rejected promise ends in the same warning as a thrown error.
      await action.run();
    } catch (error) {
      console.warn('[command palette]', error);
    }
  }, 60);
}

function handleKey(event: KeyboardEvent): void {
  // While an input method composes text, Enter and the arrows belong to it.
  if (event.isComposing) return;
  const { active, shown } = state;
  if (event.key === 'Escape') {
    closeCommandPalette(); // and the key goes on to the page, which closes its sheets
  } else if (event.key === 'Enter') {
    event.preventDefault();
    // A key that is held down must not run the action again and again.
    if (!event.repeat) runPaletteAction(active);
  } else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
    event.preventDefault();
    // No wrapping: with three rows, down from 2 stays at 2, and up from 0 gives -1, which becomes
    // 0 below. In an empty list, down gives -1 and ends at 0, too.
    const next = event.key === 'ArrowDown' ? Math.min(active + 1, shown.length - 1) : active - 1;
    setPaletteActive(Math.max(next, 0));
    // Only after the redraw does the new row have the class that is looked for here.
    document.querySelector('.cmdk-item.active')?.scrollIntoView({ block: 'nearest' });
  } else if (event.key === 'Tab') {
    event.preventDefault(); // the field is the palette's only control
  }
}

function createPalette(): HTMLElement {
  const backdrop = Object.assign(document.createElement('div'), { id: 'cmdkBackdrop', className: 'q-dlg-backdrop' });
  // Clicks inside the dialog bubble up to here as well, so only those on the backdrop itself close
  // it.
  backdrop.addEventListener('click', ({ target }) => target === backdrop && closeCommandPalette());
  backdrop.addEventListener('mousedown', (event) => {
    if (!(event.target instanceof HTMLInputElement)) event.preventDefault(); // the field keeps the focus
  });
  document.body.append(backdrop);
  return backdrop;
}

export function openCommandPalette(): void {
  // The backdrop is made once and stays in the page when closed, so its listeners are added a
  // single time.
  const backdrop = document.getElementById('cmdkBackdrop') ?? createPalette();
  const hint = translateText('Search tools or actions…');
  draw(
    backdrop,
    html`
      <div id="cmdk" role="dialog" aria-modal="true" aria-label=${hint}>
        <input
          id="cmdkInput"
          class="ui-field"
          role="combobox"
          aria-expanded="true"
          aria-controls="cmdkList"
          aria-label=${hint}
          placeholder=${hint}
          autocomplete="off"
          spellcheck="false"
          @input=${({ target }: Event) => filterPalette((target as HTMLInputElement).value)}
          @keydown=${handleKey}
        />
        <div id="cmdkList" role="listbox" aria-label=${hint}></div>
      </div>
    `,
  );
  const input = document.getElementById('cmdkInput') as HTMLInputElement;
  // When the palette is opened while it is open, the field has the focus; storing that would lose
  // the element to return to.
  if (document.activeElement !== input) state.focusedBefore = document.activeElement;
  for (const element of [backdrop, document.getElementById('cmdk')]) element?.classList.add('open');
  // The field may still hold the text of the last search.
  input.value = '';
  filterPalette('');
  document.getElementById('cmdkList')?.scrollTo(0, 0);
  input.focus();
}

export function closeCommandPalette(): void {
  // Read before the classes go, since hiding the field can take its focus away.
  const hadFocus = document.activeElement?.id === 'cmdkInput';
  for (const id of ['cmdkBackdrop', 'cmdk']) document.getElementById(id)?.classList.remove('open');
  // If the focus has already gone elsewhere, it is left there.
  if (hadFocus && state.focusedBefore instanceof HTMLElement) state.focusedBefore.focus({ preventScroll: true });
}
