/**
 * A form that a plugin builds itself, row by row. Plugins draw theirs anew whenever something has changed: the user keeps
 * the focus, the cursor and what is half typed.
 */
import { draw, html, repeat } from '../../ui/markup';
import type { PluginPane } from '../engine/host-services';
import type { PluginManifest } from '../package/manifest';
import { cutText } from '../plugin-words';
import { type PaneOptions, type PaneRow, type PaneSurroundings, rowKinds, toPaneText } from './pane-rows';

type PaneOwner = Pick<PaneSurroundings, 'icon'> & {
  show(pane: Pane): void;
  titleChanged(pane: Pane): void;
  destroyed(pane: Pane): void;
};

export class Pane implements PluginPane {
  readonly element = Object.assign(document.createElement('div'), { className: 'qp-pane' });
  readonly plugin: PluginManifest;
  readonly icon: string;
  title: string;

  #owner: PaneOwner;
  #rows: PaneRow[] = [];
  /** Those that the plugin has taken away, until it builds the pane again. */
  #formerRows: PaneRow[] = [];
  #isDrawingDue = false;
  #isDrawing = false;
  /** The field that has gone while it had the focus. */
  #lostField = '';

  constructor({ plugin, title, icon }: { plugin: PluginManifest; title: string; icon: string }, owner: PaneOwner) {
    this.plugin = plugin;
    this.title = cutText(title);
    this.icon = icon;
    this.#owner = owner;
  }

  #find = (id: string): PaneRow | undefined => (id ? this.#rows.find((row) => row.id === id) : undefined);

  add(kind: string, id: string, options: PaneOptions): void {
    const rowKind = rowKinds.get(kind);
    if (!rowKind) return;
    const blank = { value: null, given: '', text: '', isTyping: false, isEnabled: true, isVisible: true };
    const row: PaneRow = { id, kind, options, ...blank };
    give(row, rowKind.first ? rowKind.first(options, id) : options.value);
    const former = this.#find(id) ?? this.#formerRows.find((other) => id && other.id === id);
    if (former) keepTyped(former, row);
    this.#rows = [...this.#rows.filter((other) => !id || other.id !== id), row];
    this.draw();
  }

  set(id: string, value: unknown): void {
    const row = this.#find(id);
    if (!row) return;
    give(row, value);
    row.isTyping = false;
    this.draw();
  }

  get(id: string): unknown {
    const row = this.#find(id);
    if (!row) return null;
    const read = rowKinds.get(row.kind)?.read;
    return read ? read(row) : row.value;
  }

  flag(id: string, flag: 'enabled' | 'visible', isOn: boolean): void {
    const row = this.#find(id);
    if (!row) return;
    row[flag === 'enabled' ? 'isEnabled' : 'isVisible'] = isOn;
    this.draw();
  }

  setTitle(title: string): void {
    this.title = cutText(title);
    this.#owner.titleChanged(this);
  }

  clear(): void {
    if (this.#rows.length > 0) this.#formerRows = this.#rows.filter(({ isTyping }) => isTyping);
    this.#rows = [];
    this.draw();
  }

  show(): void {
    this.#owner.show(this);
  }

  destroy(): void {
    this.#owner.destroyed(this);
  }

  /** When the plugin's code has ended, and before the next key. A pane that nobody sees isn't drawn. */
  draw(): void {
    if (this.#isDrawingDue) return;
    this.#isDrawingDue = true;
    queueMicrotask(() => {
      this.#isDrawingDue = false;
      if (this.element.isConnected) this.#drawRows();
    });
  }

  #drawRows(): void {
    const focused = document.activeElement;
    const field = this.element.contains(focused) ? focused?.closest<HTMLElement>('[data-row]')?.dataset.row : undefined;
    const surroundings = { redraw: () => this.draw(), isDrawing: () => this.#isDrawing, icon: this.#owner.icon };
    const rows = this.#rows.map((row, index) => ({ row, key: row.id ? `${row.kind} ${row.id}` : String(index) }));
    this.#isDrawing = true;
    draw(
      this.element,
      html`${repeat(
        rows,
        ({ key }) => key,
        ({ row, key }) => html`
          <div class="qp-row ${row.isEnabled ? '' : 'qp-disabled'}" data-row=${key} ?hidden=${!row.isVisible}>
            ${rowKinds.get(row.kind)?.draw(row, surroundings)}
          </div>
        `,
      )}`,
    );
    this.#isDrawing = false;
    if (field !== undefined) this.#keepFocus(focused as HTMLElement, field);
    else if (this.#lostField) this.#returnFocus();
  }

  /** A row that moves loses the focus, and one that goes takes it along. */
  #keepFocus(focused: HTMLElement, field: string): void {
    if (document.activeElement === focused) return;
    if (focused.isConnected) focused.focus({ preventScroll: true });
    else this.#lostField = field;
  }

  #returnFocus(): void {
    const slots = [...this.element.querySelectorAll<HTMLElement>('[data-row]')];
    const slot = slots.find(({ dataset }) => dataset.row === this.#lostField);
    if (!slot) return;
    this.#lostField = '';
    const isFree = document.activeElement === document.body || document.activeElement?.contains(this.element);
    if (isFree) slot.querySelector<HTMLElement>('input, textarea, select, button')?.focus({ preventScroll: true });
  }
}

function give(row: PaneRow, value: unknown): void {
  const accept = rowKinds.get(row.kind)?.accept ?? toPaneText;
  row.value = accept(value);
  row.given = row.text = toPaneText(row.value);
}

/** What the user is typing stays when the plugin gives the field the same as before. */
function keepTyped(former: PaneRow, row: PaneRow): void {
  if (!former.isTyping || former.kind !== row.kind || former.given !== row.given) return;
  Object.assign(row, { value: former.value, text: former.text, isTyping: true });
}
