/** The positions of the Android shell's `QuarlLocation`: one subscription at the plugin serves all who listen. */
import { host } from '../../core/host';
import type { LocationPlugin, PluginListener } from '../../core/host-plugins';
import { markForTranslation } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { locationError, type OnError, type OnFix, type PositionFix } from './fixes';

type Subscriber = { onFix: OnFix; onError: OnError };

const oldestSeed = 300_000;

export function createRawLocationStream(findPlugin: () => LocationPlugin | undefined) {
  const state = moduleState(() => ({
    subscribers: new Set<Subscriber>(),
    /** While the plugin reports positions. */
    listeners: null as PluginListener[] | null,
    lastChange: Promise.resolve(),
  }));

  const tell = (call: (subscriber: Subscriber) => void): void => {
    for (const subscriber of [...state.subscribers]) {
      try {
        call(subscriber);
      } catch (error) {
        console.error('[location] a listener failed', error); // the others still hear of it
      }
    }
  };
  const deliver = (fix: PositionFix): void => {
    if (fix?.coords) tell(({ onFix }) => onFix(fix));
  };

  /** The system can report the change before its services have followed. */
  async function checkServices({ enabled }: { enabled?: boolean }): Promise<void> {
    if (enabled !== false) return;
    const diagnostics = await findPlugin()
      ?.diagnostics()
      .catch(() => null); // it can't say: the positions go on or they don't
    if (!diagnostics || diagnostics.servicesEnabled) return;
    const error = locationError(markForTranslation('Location services are off'), 'LOCATION_DISABLED');
    tell(({ onError }) => onError(error));
  }

  const removeListeners = (listeners: PluginListener[]) =>
    Promise.allSettled(listeners.map((listener) => listener.remove()));

  async function start(): Promise<void> {
    const plugin = findPlugin();
    if (!plugin) throw new Error(markForTranslation('Raw location unavailable'));
    const listeners = [await plugin.addListener('location', deliver)];
    try {
      const changes = plugin.addListener('providerChange', (change) => void checkServices(change));
      await changes.then((listener) => listeners.push(listener)).catch(() => {}); // positions come without it
      await plugin.startUpdates({ minTimeMs: 1000, minDistanceM: 0 });
    } catch (error) {
      await removeListeners(listeners);
      throw error;
    }
    state.listeners = listeners;
    plugin.getLastKnown({ maximumAge: oldestSeed }).then(deliver, () => {}); // often there is none
  }

  async function stop(listeners: PluginListener[]): Promise<void> {
    state.listeners = null;
    await removeListeners(listeners);
    await findPlugin()
      ?.stopUpdates()
      .catch(() => {}); // nobody listens any more
  }

  /** Starts and stops run one after another: a slow stop would end the next start's positions. */
  function followSubscribers(): Promise<void> {
    const change = async (): Promise<void> => {
      if (state.subscribers.size > 0 && !state.listeners) await start();
      else if (state.subscribers.size === 0 && state.listeners) await stop(state.listeners);
    };
    state.lastChange = state.lastChange.then(change, change);
    return state.lastChange;
  }

  /** Resolves, when the plugin reports positions, to what ends the subscription. */
  async function subscribe(onFix: OnFix, onError: OnError): Promise<() => void> {
    const subscriber = { onFix, onError };
    const end = (): void => {
      if (state.subscribers.delete(subscriber)) followSubscribers().catch(() => {}); // told to those who subscribed
    };
    state.subscribers.add(subscriber);
    try {
      await followSubscribers();
    } catch (error) {
      end();
      throw error;
    }
    return end;
  }

  return { subscribe };
}

export const rawLocation = createRawLocationStream(() => host().location);
