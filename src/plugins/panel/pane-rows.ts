/** The kinds of rows that plugins build their panes of. */

import { isRecord } from '../../core/is-record';
import { html, live, nothing, type TemplateResult } from '../../ui/markup';

/**
 * The options come from the plugin unchecked. Each kind has to read them through helpers such as
 * toPaneText and asNumber, which turn a wrong type into a usable value.
 */
export type PaneOptions = Readonly<Record<string, unknown>>;

/**
 * The state of a row outlives a single drawing. The handlers below write `value`, `text`,
 * `isTyping` and `chosen` straight into it, and the next drawing reads them from there.
 */
export type PaneRow = {
  id: string;
  kind: string;
  options: PaneOptions;
  value: unknown;
  /** What the plugin gave a field last, and what stands in it now: it can be half a number. */
  given: string;
  text: string;
  /** Whether the field holds what the plugin hasn't been given yet. */
  isTyping: boolean;
  /** The chosen item of a list. */
  chosen?: { index: number; value: unknown };
  isEnabled: boolean;
  isVisible: boolean;
};

/**
 * What sets one kind of row apart from the others. Only `draw` is required; a kind names the other
 * steps where the usual handling of values doesn't suit it.
 */
type RowKind = {
  /** What the plugin gives the row at first; its option `value` unless said otherwise. */
  first?(options: PaneOptions, id: string): unknown;
  /** What the row makes of a value that the plugin gives it; its text unless said otherwise. */
  accept?(value: unknown): unknown;
  /** What the plugin gets for the row; its value unless said otherwise. */
  read?(row: PaneRow): unknown;
  /**
   * Runs again for each drawing, so anything that must last belongs in the row and not in the
   * closure.
   */
  draw(row: PaneRow, pane: PaneSurroundings): TemplateResult;
};

export type PaneSurroundings = {
  redraw(): void;
  /** A field that goes or moves meanwhile says that the user has left it. */
  isDrawing(): boolean;
  /** One of the plugin's or the app's. */
  icon(name: string): TemplateResult;
};

/** Plugins show what they like: texts as they are, records as JSON. */
export function toPaneText(value: unknown): string {
  // A string must not go through JSON, which would put quotes around it.
  if (typeof value === 'string') return value;
  // Null and undefined give an empty text, but 0 and false give "0" and "false".
  return value == null ? '' : JSON.stringify(value);
}

/**
 * Doesn't convert: the string "5" gives `otherwise`, and so do NaN and the infinities.
 */
const asNumber = (value: unknown, otherwise = 0): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

/**
 * A limit that isn't a finite number counts as no limit. If the limits cross, the upper one wins
 * because it is applied last: 5 between 10 and 3 becomes 10, then 3.
 */
const clamp = (value: number, least: unknown, most: unknown): number =>
  Math.min(Math.max(value, asNumber(least, -Infinity)), asNumber(most, Infinity));

/**
 * A missing callback is simply passed over. What a callback throws isn't caught here, which is one
 * more reason why the handlers update the row before they call.
 */
function call(callback: unknown, ...args: unknown[]): void {
  if (typeof callback === 'function') callback(...args);
}

const captionOf = (text: unknown) =>
  toPaneText(text) ? html`<span class="qp-cap">${toPaneText(text)}</span>` : nothing;

/** A field with its caption, which belongs to it for screen readers too. */
const field = ({ options }: PaneRow, control: TemplateResult): TemplateResult =>
  html`<label class="qp-field">${captionOf(options.label)} ${control}</label>`;

/** For a field without a caption. */
const nameOf = ({ options, id }: PaneRow) =>
  toPaneText(options.label) ? nothing : toPaneText(options.placeholder) || id;

/**
 * The plugin hears of each change while the user types. A field of several lines has no
 * `onSubmit`, since Enter makes a new line there.
 */
function textRow(row: PaneRow, { isDrawing }: PaneSurroundings): TemplateResult {
  const { options, text, isEnabled } = row;
  // Fractions are cut and 20 is the most: 2.9 gives 2 and 50 gives 20. Anything below 2 gives the
  // field of one line.
  const lines = Math.min(Math.floor(asNumber(options.lines, 1)), 20);
  const placeholder = toPaneText(options.placeholder);
  const change = ({ target }: Event): void => {
    // The row is up to date before the plugin is called, because `onChange` may read the row or
    // build the whole pane anew.
    row.text = (target as HTMLInputElement).value;
    row.value = row.text;
    row.isTyping = true;
    call(options.onChange, row.text);
  };
  const end = (): void => {
    // Without this check a drawing that moves the field would end the typing, and the plugin's
    // value could replace what is half typed.
    if (!isDrawing()) row.isTyping = false;
  };
  if (lines > 1) {
    return field(
      row,
      html`<textarea class="ui-field" rows=${lines} placeholder=${placeholder} aria-label=${nameOf(row)} ?disabled=${!isEnabled}
        .value=${live(text)} @input=${change} @change=${end}></textarea>`,
    );
  }
  const submit = (event: KeyboardEvent): void => {
    // An Enter during composition confirms a word of the input method and must not submit.
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    // Ends the typing before the call, so that a pane built anew in answer can empty the field.
    row.isTyping = false;
    // A key that is held down submits once.
    if (!event.repeat) call(options.onSubmit, row.text);
  };
  return field(
    row,
    html`<input class="ui-field" type="text" autocomplete="off" placeholder=${placeholder} aria-label=${nameOf(row)}
      ?disabled=${!isEnabled} .value=${live(text)} @input=${change} @change=${end} @keydown=${submit} />`,
  );
}

/**
 * Unlike a text, a number reaches `onChange` only when the user leaves the field. Until then the
 * row holds what was typed, even beyond the limits.
 */
function numberRow(row: PaneRow, { isDrawing }: PaneSurroundings): TemplateResult {
  const { options, text, isEnabled } = row;
  const { min, max, suffix } = options;
  // A whole number from 0 to 10, and 0 if the plugin says nothing; toFixed would throw on a
  // negative one.
  const decimals = clamp(Math.trunc(asNumber(options.decimals)), 0, 10);
  const type = ({ target }: Event): void => {
    row.text = (target as HTMLInputElement).value;
    // An empty field counts as 0 here, while `text` stays empty so that the user can go on typing.
    row.value = Number(row.text);
    row.isTyping = true;
  };
  const end = ({ target }: Event): void => {
    if (isDrawing()) return;
    const input = target as HTMLInputElement;
    // With limits 0 and 10 and one decimal, 12.345 becomes 10 and 3.14159 becomes 3.1. The outer
    // Number drops the zeros that toFixed adds: "10.0" is shown as 10.
    const value = Number(clamp(Number(input.value), min, max).toFixed(decimals));
    Object.assign(row, { value, text: String(value), isTyping: false });
    // No redraw is asked for here, so the field gets its corrected text directly.
    input.value = row.text;
    call(options.onChange, value);
  };
  // Without a lower limit `min` counts as -1, so the decimal keyboard is asked for only where
  // negative numbers are ruled out. The step follows the decimals unless the plugin gives one: two
  // decimals give 0.01.
  return field(
    row,
    html`<span class="qp-number">
      <input class="ui-field" type="number" inputmode=${asNumber(min, -1) < 0 ? nothing : 'decimal'} autocomplete="off"
        min=${typeof min === 'number' ? min : nothing} max=${typeof max === 'number' ? max : nothing}
        step=${asNumber(options.step, 10 ** -decimals)} aria-label=${nameOf(row)} ?disabled=${!isEnabled}
        .value=${live(text)} @input=${type} @change=${end} />
      ${toPaneText(suffix) ? html`<span class="qp-suffix">${toPaneText(suffix)}</span>` : nothing}
    </span>`,
  );
}

/**
 * Values become texts, as a select element holds nothing else: the option 1 reaches the plugin as
 * "1". An option without a label shows its value.
 */
const listChoices = ({ options }: PaneOptions): { value: string; label: string }[] =>
  (Array.isArray(options) ? options : []).map((option) => {
    const value = toPaneText(isRecord(option) ? option.value : option);
    return { value, label: (isRecord(option) && toPaneText(option.label)) || value };
  });

/**
 * An option is selected only if its text equals the row's value exactly, so the value has to be a
 * text too.
 */
function selectRow(row: PaneRow): TemplateResult {
  const { options, value, isEnabled } = row;
  const change = ({ target }: Event): void => {
    row.value = (target as HTMLSelectElement).value;
    call(options.onChange, row.value);
  };
  return field(
    row,
    html`<select class="ui-field" aria-label=${nameOf(row)} ?disabled=${!isEnabled} @change=${change}>
      ${listChoices(options).map(
        (choice) =>
          html`<option .value=${choice.value} .selected=${live(choice.value === value)}>${choice.label}</option>`,
      )}
    </select>`,
  );
}

function checkRow(row: PaneRow): TemplateResult {
  const { options, value, isEnabled } = row;
  const change = ({ target }: Event): void => {
    row.value = (target as HTMLInputElement).checked;
    call(options.onChange, row.value);
  };
  return html`
    <label class="qp-check">
      <input type="checkbox" aria-label=${nameOf(row)} ?disabled=${!isEnabled} .checked=${live(value === true)} @change=${change} />
      <span>${toPaneText(options.label)}</span>
    </label>
  `;
}

type ListItem = { label: string; detail: string; value: unknown };

/**
 * A record without a `value` of its own stands for its index, and a plain item for itself: `{
 * label: 'A' }` in first place gives 0, the string "C" gives "C".
 */
const readItem = (item: unknown, index: number): ListItem =>
  isRecord(item)
    ? {
        label: toPaneText(item.label),
        detail: toPaneText(item.detail),
        value: Object.hasOwn(item, 'value') ? item.value : index,
      }
    : { label: toPaneText(item), detail: '', value: item };

/** The item that the plugin's choice still stands for, after new items have come. */
function findChosen(items: ListItem[], { chosen }: PaneRow): number {
  // Values are compared as texts, so a new record with the same content still matches. The old
  // place is tried first, which keeps the choice among equal items. If "C" was chosen at index 2
  // and the items become D and C, the search finds it at 1. Without a match the answer is -1.
  if (!chosen) return -1;
  const isChosen = (item?: ListItem): boolean =>
    item !== undefined && toPaneText(item.value) === toPaneText(chosen.value);
  return isChosen(items[chosen.index]) ? chosen.index : items.findIndex(isChosen);
}

/**
 * Moves only the focus; choosing takes a click, which Enter also causes on a button. With no item
 * focused `current` is -1, and either arrow leads to the first item.
 */
function moveInList(event: KeyboardEvent): void {
  const items = [...(event.currentTarget as HTMLElement).children] as HTMLElement[];
  const current = items.indexOf(document.activeElement as HTMLElement);
  const next = new Map([
    ['ArrowDown', Math.min(current + 1, items.length - 1)],
    ['ArrowUp', Math.max(current - 1, 0)],
    ['Home', 0],
    ['End', items.length - 1],
  ]).get(event.key);
  // Other keys, Tab and Enter among them, keep their usual effect.
  if (next === undefined) return;
  event.preventDefault();
  // In an empty list the index can be -1, where there is nothing to focus.
  items[next]?.focus();
}

/**
 * The row's value is the array of items; the choice is kept apart in `chosen`, so new items don't
 * wipe it out. A value that isn't an array shows an empty list.
 */
function listRow(row: PaneRow, { redraw }: PaneSurroundings): TemplateResult {
  const { options, value, isEnabled } = row;
  const items = (Array.isArray(value) ? value : []).map(readItem);
  const chosen = findChosen(items, row);
  const height = clamp(asNumber(options.height, 160), 80, 600);
  // The choice is stored before `onSelect` runs, so a plugin that reads the row in its callback
  // gets the new one.
  const choose = (index: number) => (): void => {
    row.chosen = { index, value: items[index].value };
    redraw();
    call(options.onSelect, items[index].value);
  };
  // Just one item can be reached with Tab: the chosen one, or the first if none is chosen. The
  // arrow keys lead to the others.
  return html`
    <div class="qp-list" role="listbox" aria-label=${toPaneText(options.label) || row.id} style="height: ${height}px"
      @keydown=${moveInList}>
      ${items.map(
        ({ label, detail }, index) => html`
          <button type="button" class="ui-row" role="option" aria-selected=${index === chosen} ?disabled=${!isEnabled}
            tabindex=${index === Math.max(chosen, 0) ? 0 : -1} @click=${choose(index)}>
            <span class="ui-row-text">
              <span class="ui-row-label">${label}</span>
              ${detail ? html`<span class="ui-row-sub">${detail}</span>` : nothing}
            </span>
          </button>
        `,
      )}
    </div>
  `;
}

/**
 * The value is the caption of the button, so a plugin changes the caption by setting the row.
 */
function buttonRow(row: PaneRow, { icon }: PaneSurroundings): TemplateResult {
  const { options, value, isEnabled } = row;
  const name = toPaneText(options.icon);
  return html`
    <button type="button" class="ui-btn ${options.primary ? 'primary' : ''}" ?disabled=${!isEnabled} @click=${() => call(options.onClick)}>
      ${name ? icon(name) : nothing}<span>${value}</span>
    </button>
  `;
}

function progressRow(row: PaneRow): TemplateResult {
  // The value was brought between 0 and 1 when the row accepted it, so 0.5 gives 50 and the bar
  // can't outgrow its frame.
  const percent = Math.round(asNumber(row.value) * 100);
  const name = toPaneText(row.options.label) || row.id;
  return html`
    ${captionOf(row.options.label)}
    <div class="qp-progress" role="progressbar" aria-label=${name} aria-valuenow=${percent}>
      <div style="width: ${percent}%"></div>
    </div>
  `;
}

/**
 * Only image data written into the address itself counts. A web address is shown as text and
 * nothing is loaded from it.
 */
const isImage = (text: string): boolean => /^data:image\/[\w.+-]+;base64,/i.test(text);

function imageRow(row: PaneRow): TemplateResult {
  const { options, value } = row;
  const text = toPaneText(value);
  // Data that isn't an image leaves the note empty instead of filling the pane with its raw text.
  const note = /^data:/i.test(text) ? '' : text;
  const height = Math.max(asNumber(options.height), 0);
  return html`
    ${captionOf(options.label)}
    <div class="qp-image" style="min-height: ${height}px">
      ${isImage(text) ? html`<img src=${text} alt=${toPaneText(options.label)} />` : html`<span>${note}</span>`}
    </div>
  `;
}

const label = (options: PaneOptions, id: string): unknown => toPaneText(options.label) || id;

/**
 * A Map finds only the kinds listed here; a plain object would also answer to inherited names such
 * as "constructor".
 */
export const rowKinds = new Map<string, RowKind>(
  Object.entries<RowKind>({
    heading: { draw: ({ options }) => html`<h3 class="qp-heading">${toPaneText(options.text)}</h3>` },
    hint: { draw: ({ options }) => html`<p class="qp-hint">${toPaneText(options.text)}</p>` },
    separator: { draw: () => html`<hr class="qp-line" />` },
    label: { draw: ({ options, value }) => html`${captionOf(options.caption)}<span class="qp-value">${value}</span>` },
    text: { draw: textRow },
    number: { accept: (value) => asNumber(value), draw: numberRow },
    select: {
      // A select without a value starts with its first choice, as the browser would show it: the
      // options 1 and "two" give "1".
      first: ({ value, options }) => value ?? listChoices({ options })[0]?.value,
      draw: selectRow,
    },
    check: { accept: (value) => value === true, draw: checkRow },
    button: { first: label, read: () => null, draw: buttonRow },
    list: {
      first: ({ items }) => items,
      // Keeps the array itself, which the usual turning into text would destroy.
      accept: (items) => items,
      read: ({ chosen }) => chosen?.value ?? null,
      draw: listRow,
    },
    progress: { accept: (value) => clamp(asNumber(value), 0, 1), draw: progressRow },
    image: { first: ({ placeholder }) => placeholder, read: () => null, draw: imageRow },
  }),
);
