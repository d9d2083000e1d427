/*
 * Keeps the providers' logos as inline SVG, looked up by the provider's id. The templates are made
 * once, when the module loads, and reused wherever a mark is drawn. They are hidden from screen
 * readers, so the text beside a mark has to name the provider.
 */
import { html, icon, type TemplateResult } from '../../ui/markup';

/** Each provider's own mark, in its colours. */
export const PROVIDER_MARKS = new Map<string, TemplateResult>([
  [
    'google',
    html`<svg class="si-mark" viewBox="0 0 24 24" aria-hidden="true" focusable="false">
      <path fill="#4285f4" d="M22.56 12.25c0-.78-.07-1.53-.2-2.25H12v4.26h5.92a5.06 5.06 0 0 1-2.21 3.31v2.77h3.57c2.08-1.92 3.28-4.74 3.28-8.09z" />
      <path fill="#34a853" d="M12 23c2.97 0 5.46-.98 7.28-2.66l-3.57-2.77c-.98.66-2.23 1.06-3.71 1.06-2.86 0-5.29-1.93-6.16-4.53H2.18v2.84A11 11 0 0 0 12 23z" />
      <path fill="#fbbc05" d="M5.84 14.1a6.6 6.6 0 0 1 0-4.2V7.06H2.18a11 11 0 0 0 0 9.88z" />
      <path fill="#ea4335" d="M12 5.38c1.62 0 3.06.56 4.21 1.64l3.15-3.15A10.96 10.96 0 0 0 2.18 7.06l3.66 2.84C6.71 7.3 9.14 5.38 12 5.38z" />
    </svg>`,
  ],
  [
    'microsoft',
    html`<svg class="si-mark" viewBox="0 0 24 24" aria-hidden="true" focusable="false">
      <path fill="#f25022" d="M2 2h9.5v9.5H2z" />
      <path fill="#7fba00" d="M12.5 2H22v9.5h-9.5z" />
      <path fill="#00a4ef" d="M2 12.5h9.5V22H2z" />
      <path fill="#ffb900" d="M12.5 12.5H22V22h-9.5z" />
    </svg>`,
  ],
  [
    'yahoo',
    html`<svg class="si-mark" viewBox="0 0 24 24" aria-hidden="true" focusable="false">
      <path fill="#7d2eff" d="M1.5 7h4l2.4 5.9L10.3 7h3.9L8.3 21.2H4.4L6 17.5zM17.6 3h4.9l-4.2 9.6h-4.1zM15.1 13.6a2.2 2.2 0 1 1 0 4.4 2.2 2.2 0 0 1 0-4.4z" />
    </svg>`,
  ],
]);

/**
 * The service's list may hold an id that has no entry here; its button then gets a plain key and
 * still works as a choice.
 */
export const providerMark = (id: string): TemplateResult => PROVIDER_MARKS.get(id) ?? icon('key');
