/**
 * Messages between parts of the app that don't know each other. A pattern that ends in `*` matches every topic with that
 * beginning.
 */
import { moduleState } from '../../core/module-state';

/** The publisher and the subscribers of a topic agree on its payload. */
type Handler = (payload: never, topic: string) => void;

export type TopicBus = {
  publish(topic: string, payload?: unknown): void;
  /** Returns the function that ends the subscription. */
  subscribe(pattern: string, handler: Handler): () => void;
  clear(): void;
};

export function createTopicBus(): TopicBus {
  const subscriptions = new Set<{ pattern: string; handler: Handler }>();
  const matches = (pattern: string, topic: string): boolean =>
    pattern.endsWith('*') ? topic.startsWith(pattern.slice(0, -1)) : topic === pattern;

  return {
    publish(topic, payload) {
      for (const { pattern, handler } of [...subscriptions]) {
        if (!matches(pattern, topic)) continue;
        try {
          handler(payload as never, topic);
        } catch (error) {
          console.error(`[link/bus] subscriber for "${pattern}" threw:`, error);
        }
      }
    },
    subscribe(pattern, handler) {
      const subscription = { pattern, handler };
      subscriptions.add(subscription);
      return () => void subscriptions.delete(subscription);
    },
    clear: () => subscriptions.clear(),
  };
}

/** The topic `uas.geometry` carries the footprints, targets and home positions of drones. */
export const appTopicBus: TopicBus = moduleState(createTopicBus);
