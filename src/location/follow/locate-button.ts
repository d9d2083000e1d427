/**
 * The one control over GPS. A press turns it on, further presses change how the map follows; holding the button turns GPS
 * off.
 */
import { onLocaleChange, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { currentMap } from '../../map/map-view';
import { hydrateIcons } from '../../ui/icons';
import { showToast } from '../../ui/toasts';
import { gps, gpsChangeListeners } from '../position/gps-state';
import { restartLocationWatch, startLocationWatch, turnGpsOff } from '../position/position-watch';
import { preflightLocation, resetPreflightLatch } from '../position/preflight';
import { startCompass } from './compass';
import { easeToPosition } from './follow-camera';
import { endHeadingUp, type FollowMode, followMode, setFollowModes } from './follow-modes';
import './locate-button.css';

const holdTime = 600; // milliseconds
const nearZoom = 15;

const state = moduleState(() => ({
  holdTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  /** The press has turned GPS off; its click counts for nothing. */
  isUsedUp: false,
}));

const findButton = (): HTMLElement | null => document.getElementById('locateBtn');

export function toggleGPS(): void {
  if (state.isUsedUp) {
    state.isUsedUp = false;
    return;
  }
  startCompass(); // first, since some browsers let only the press itself ask for it
  if (gps.gpsMode === 'off') turnGpsOn();
  else if (!gps.ownPosition) void tryAgain();
  else nextMode();
}

export function turnGpsOn(): void {
  gps.gpsMode = 'locked';
  showPosition(); // of a receiver, which may be known already
  setFollowModes({ isFollowing: true });
  void startLocationWatch();
}

/** Leaves the mode when the map follows already. */
export function followUser(): void {
  if (gps.gpsMode === 'off') turnGpsOn();
  else if (!gps.isFollowing) {
    showPosition();
    setFollowModes({ isFollowing: true });
  }
}

/** The user may have allowed the location since, and wants to be shown where they are. */
async function tryAgain(): Promise<void> {
  if (!gps.isFollowing) setFollowModes({ isFollowing: true });
  resetPreflightLatch();
  const { ok } = await preflightLocation();
  if (ok) void restartLocationWatch();
}

const showPosition = (): void =>
  easeToPosition({ zoom: Math.max(currentMap()?.getZoom() ?? 0, nearZoom), duration: 700, essential: true });

/** The modes are set after the map has turned to the position: what moved it until then would end them. */
function nextMode(): void {
  const mode = followMode();
  if (mode === 'hard-lock') {
    easeToPosition({ bearing: 0, duration: 400 });
    setFollowModes({ isFollowing: true });
    showToast(translateText('Unlocked — north up'));
  } else if (!gps.isFollowing) followUser();
  else if (mode === 'heading-up') {
    easeToPosition({ duration: 300 });
    setFollowModes({ isFollowing: true, isHeadingUp: true, isHardLocked: true });
    showToast(translateText('Locked on your position'));
  } else {
    easeToPosition({ bearing: gps.heading ?? currentMap()?.getBearing() ?? 0, duration: 400 });
    setFollowModes({ isFollowing: true, isHeadingUp: true });
    showToast(translateText('Heading up — map rotates with you'));
  }
}

export function tapCompassRose(): void {
  endHeadingUp();
  currentMap()?.easeTo({ bearing: 0 });
}

// How the button looks

const titles: Record<FollowMode, () => string> = {
  off: () => translateText('My Location'),
  'hard-lock': () => translateText('Locked on your position — tap to unlock · hold to turn GPS off'),
  'heading-up': () => translateText('Heading up — tap to lock on your position · hold to turn GPS off'),
  follow: () => translateText('Tap for heading-up mode · hold to turn GPS off'),
  free: () => translateText('Tap to re-center · hold to turn GPS off'),
};

const icons: Partial<Record<FollowMode, string>> = { 'hard-lock': 'lock', 'heading-up': 'br_locate_heading' };

export function renderLocateButton(): void {
  const button = findButton();
  if (!button) return;
  const mode = followMode();
  const isOn = mode !== 'off';
  button.classList.toggle('tracking', isOn);
  button.classList.toggle('gps-hardlock', mode === 'hard-lock');
  button.classList.toggle('gps-locked', isOn && gps.isFollowing);
  button.classList.toggle('gps-heading', isOn && gps.isHeadingUp);
  const isWaiting = isOn && !gps.ownPosition;
  if (button.ariaBusy !== String(isWaiting)) button.ariaBusy = String(isWaiting);
  // The arrow is in the middle of the map then, and the crosshair would hide it.
  document.getElementById('mapCrosshair')?.classList.toggle('on-position', isOn && gps.isFollowing && !isWaiting);
  const title = titles[mode]();
  if (button.title !== title) {
    button.title = title;
    button.ariaLabel = title;
  }
  const icon = button.querySelector<HTMLElement>('.ui-icon');
  const name = icons[mode] ?? 'br_locate';
  if (icon && icon.dataset.icon !== name) {
    icon.dataset.icon = name;
    hydrateIcons(button);
  }
}

// Holding it, with a finger, a mouse or the space bar

function startHold(): void {
  state.isUsedUp = false;
  clearTimeout(state.holdTimer);
  state.holdTimer = setTimeout(() => {
    if (gps.gpsMode === 'off') return;
    state.isUsedUp = true;
    turnGpsOff(true);
  }, holdTime);
}

/** Not every hold ends in a click, and the next press has to count. */
function endHold(): void {
  clearTimeout(state.holdTimer);
  setTimeout(() => {
    state.isUsedUp = false;
  }, 300);
}

function holdByKey(event: KeyboardEvent): void {
  if (event.repeat)
    event.preventDefault(); // each would be a press
  else if (event.key === ' ') startHold();
}

export function installLocateButton(): void {
  const button = findButton();
  button?.addEventListener('pointerdown', ({ button }) => button === 0 && startHold());
  button?.addEventListener('pointerup', endHold);
  button?.addEventListener('pointercancel', endHold);
  button?.addEventListener('keydown', holdByKey);
  button?.addEventListener('keyup', endHold);
  button?.addEventListener('contextmenu', (event) => event.preventDefault()); // of a long press
  gpsChangeListeners.add(renderLocateButton);
  onLocaleChange(renderLocateButton);
  renderLocateButton();
}
