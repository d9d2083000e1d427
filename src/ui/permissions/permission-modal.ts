/** Shows every permission with its reason and its state, and lets the user allow it. */
import '../dialogs.css';
import './permission-modal.css';
import { hook } from '../../core/hook';
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { draw, html, icon, nothing } from '../markup';
import { openModal } from '../modal-box';
import { showToast } from '../toasts';
import { openAppSettings, openLocationSettings, requestPermission, waitUntilVisible } from './permission-requests';
import {
  isNativeApp,
  listPermissions,
  type PermissionAccess,
  type PermissionId,
  type PermissionItem,
  type PermissionStates,
  permissionLabels,
  permissionReasons,
  queryPermissionStates,
} from './permission-states';

/** The next start of a location feature asks the device again. */
export const resetLocationPreflight = hook((): void => {});

const state = moduleState(() => ({
  isOpen: false,
  states: {} as PermissionStates,
  /** The row whose button was pressed, until the device has answered. */
  busy: undefined as PermissionId | undefined,
}));

export const openPermissionsMenu = (): Promise<void> => openPermissionModal(false);

/** In gate mode only "Continue" closes it. A second one while it is open resolves at once. */
export function openPermissionModal(isGate = false): Promise<void> {
  if (state.isOpen) return Promise.resolve();
  Object.assign(state, { isOpen: true, states: {}, busy: undefined });
  const overlay = Object.assign(document.createElement('div'), { id: 'permModal' });
  const card = Object.assign(document.createElement('div'), { className: 'q-dlg perm-card' });
  const end = new AbortController();
  return new Promise((resolve) => {
    const close = (): void => {
      end.abort();
      overlay.remove();
      state.isOpen = false;
      resolve();
    };
    try {
      drawCard(card, isGate, close);
      openModal(overlay, card, {
        signal: end.signal,
        dismiss: isGate ? undefined : close,
        firstControl: '#permRows button, #permDone',
        focusDelay: 60,
      });
      // The user may have changed a permission in the browser's or the device's settings meanwhile.
      window.addEventListener('focus', () => void refreshRows(), { signal: end.signal });
      void refreshRows();
    } catch (error) {
      console.error('[permissions] modal failed to render; continuing to the OS ask', error);
      close();
    }
  });
}

function drawCard(card: HTMLElement, isGate: boolean, close: () => void): void {
  card.ariaLabel = translateText('Enable Permissions');
  draw(
    card,
    html`
      <div class="perm-head">
        <span class="perm-icon">${icon('perm_geo', 22)}</span>
        <div>
          <h2 class="q-dlg-title">${translateText('Enable Permissions')}</h2>
          <p id="permCount" role="status"></p>
        </div>
      </div>
      <div class="perm-body" role="group" tabindex="0" aria-label=${translateText('Enable Permissions')}>
        <p class="perm-disclosure">
          ${translateText('QUARLITH is a mapping and Search & Rescue field app. It uses location to show where you are on the map, record GPS tracks, follow routes, support team field presence, and show nearby context. Track logging and field ops can continue with the screen off or when the app is in the background (including “Allow all the time” if you grant it). If you use online weather, elevation, routing, or search features, the needed coordinates or queries are sent to those providers.')}
        </p>
        <ul id="permRows"></ul>
      </div>
      <button type="button" id="permDone" class="q-dlg-btn primary" @click=${close}>
        ${isGate ? translateText('Continue') : translateText('Done')}
      </button>
    `,
  );
  drawRows(card);
}

async function refreshRows(): Promise<void> {
  state.states = await queryPermissionStates().catch(() => ({}));
  drawRows();
}

function drawRows(root: ParentNode = document): void {
  const count = root.querySelector<HTMLElement>('#permCount');
  const rows = root.querySelector<HTMLElement>('#permRows');
  if (!count || !rows) return;
  const items = listPermissions();
  const granted = items.filter(({ id }) => state.states[id] === 'granted').length;
  const isAll = granted === items.length;
  count.classList.toggle('is-all', isAll);
  const summary = isAll
    ? translateText('All set — every permission is allowed')
    : translateText('{granted} of {total} allowed', { granted, total: items.length });
  draw(count, html`${summary}`);
  draw(rows, html`${items.map(permissionRow)}`);
}

function permissionRow({ id, icon: iconName }: PermissionItem) {
  const access = state.states[id] ?? 'unknown';
  const look = access === 'granted' ? 'is-granted' : access === 'denied' ? 'is-blocked' : '';
  return html`
    <li class="perm-row ${look}">
      ${icon(iconName, 22)}
      <div class="perm-text">
        <span class="perm-label">${permissionLabels[id]}</span>
        <span class="perm-reason">${permissionReasons[id]}</span>
        ${access === 'denied' && !isNativeApp() ? html`<span class="perm-help">${browserHelp()}</span>` : nothing}
      </div>
      <span class="perm-state">${access === 'granted' ? icon('check', 16) : nothing}${accessText(access)}</span>
      ${permissionButton(id, access)}
    </li>
  `;
}

function accessText(access: PermissionAccess): string {
  const texts = { granted: 'Allowed', denied: 'Blocked', unsupported: 'Unavailable', unknown: 'Unknown' };
  return access === 'prompt' ? translateText('Not set') : texts[access];
}

/** No page can open these settings. */
const browserHelp = (): string =>
  host().kind === 'desktop'
    ? translateText('To allow it, open the privacy settings of this computer.')
    : translateText('To allow it, open the site settings of your browser: the icon beside the address.');

function permissionButton(id: PermissionId, access: PermissionAccess) {
  const needsSettings = access === 'denied';
  if (access === 'granted' || access === 'unsupported' || (needsSettings && !isNativeApp())) return nothing;
  const isBusy = state.busy === id;
  const busyText = needsSettings ? translateText('Opening…') : translateText('Asking…');
  const askText = id === 'background' ? 'Allow all the time' : translateText('Allow');
  const press = (event: Event) => void pressButton(event, id, needsSettings);
  return html`
    <button
      type="button"
      class="perm-btn q-dlg-btn ${needsSettings ? 'is-settings' : ''}"
      aria-label="${permissionLabels[id]}: ${needsSettings ? translateText('Open settings') : askText}"
      ?disabled=${state.busy !== undefined}
      @click=${press}
    >
      ${isBusy ? busyText : needsSettings ? translateText('Open settings') : askText}
    </button>
  `;
}

async function pressButton(event: Event, id: PermissionId, needsSettings: boolean): Promise<void> {
  const row = (event.currentTarget as HTMLElement).closest('li');
  const card = row?.closest<HTMLElement>('.perm-card');
  state.busy = id;
  card?.focus({ preventScroll: true }); // a disabled button loses the focus, and with it the Escape key
  drawRows();
  await (needsSettings ? openSettingsFor(id) : askFor(id));
  state.busy = undefined;
  await refreshRows();
  if (document.activeElement !== card) return;
  (row?.querySelector('button') ?? card?.querySelector<HTMLElement>('#permDone'))?.focus({ preventScroll: true });
}

async function openSettingsFor(id: PermissionId): Promise<void> {
  try {
    await (id === 'background' ? openLocationSettings() : openAppSettings());
  } catch {
    const help = translateText(
      'Could not open app settings — open Settings ▸ Apps ▸ QUARLITH ▸ Permissions ▸ Location → Allow all the time.',
    );
    showToast(help, { type: 'error', duration: 7000 });
  }
}

async function askFor(id: PermissionId): Promise<void> {
  await requestPermission(id);
  const hasSystemDialog = id !== 'camera' && id !== 'microphone';
  if (isNativeApp() && hasSystemDialog) await waitUntilVisible();
  if (id === 'location' || id === 'precise') resetLocationPreflight();
}
