/** What the panels of the user's lists have in common. */
import { translateText } from '../../core/i18n/translation';
import { html, icon, nothing, type TemplateResult } from '../markup';
import './records.css';

type Row = {
  look?: string;
  /** Before the picture. */
  control?: TemplateResult;
  picture: { icon: string; color: string; label?: string };
  name: string;
  details: unknown;
  edit(): void;
  remove(): unknown;
};

/** A press beside its controls edits the record, too. */
export function recordRow({ look = '', control, picture, name, details, edit, remove }: Row): TemplateResult {
  const editFromRow = (event: Event): void => {
    if (!(event.target as Element).closest('label, button')) edit();
  };
  return html`
    <li class="record-row ${look}" @click=${editFromRow}>
      ${control ?? nothing}
      <span
        class="record-picture"
        style="--record-color: ${picture.color}"
        role=${picture.label ? 'img' : nothing}
        aria-label=${picture.label ?? nothing}
      >
        ${icon(picture.icon, 20)}
      </span>
      <span class="ui-row-text">
        <span class="ui-row-label record-name">${name}</span>
        <span class="ui-row-sub">${details}</span>
      </span>
      ${iconButton('edit', translateText('Edit'), edit)}
      ${iconButton('delete', translateText('Delete'), remove, 'record-delete')}
    </li>
  `;
}

const iconButton = (glyph: string, label: string, run: () => unknown, look = '') => html`
  <button type="button" class="ui-icon-btn ${look}" aria-label=${label} title=${label} @click=${run}>
    ${icon(glyph, 20)}
  </button>
`;

export const recordBadge = (text: string) => html`<span class="record-badge">${text}</span>`;

/** Those that are there, with dots between them. */
export const joinDetails = (parts: unknown[]) =>
  parts.filter(Boolean).map((part, index) => html`${index > 0 ? ' · ' : nothing}${part}`);
