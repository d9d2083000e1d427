/*
 * Holds the topic bus to its rules on which patterns hear a topic, and on what a publish does when
 * its subscribers leave or throw while it runs.
 */
import { expect, test, vi } from 'vitest';
import { createTopicBus } from './topic-bus';

test('a pattern with an asterisk matches every topic with that beginning', () => {
  const bus = createTopicBus();
  const heard: string[] = [];
  for (const pattern of ['uas.*', 'uas.geometry', '*']) {
    bus.subscribe(pattern, (_payload, topic) => heard.push(`${pattern} ${topic}`));
  }
  // The asterisk also stands for nothing: `uas.*` takes `uas.` but not `uas`, which lacks the dot.
  for (const topic of ['uas.geometry', 'uas.', 'uas']) bus.publish(topic);
  expect(heard).toEqual([
    'uas.* uas.geometry',
    'uas.geometry uas.geometry',
    '* uas.geometry',
    'uas.* uas.',
    '* uas.',
    '* uas',
  ]);
});

test('subscriptions that change during a publish count from the next one, and a failing subscriber stops nobody', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const bus = createTopicBus();
  const last = vi.fn();
  // Called first, as the earlier subscription. The publish goes through a copy of the
  // subscriptions, so `last` still hears 1 though it has just been removed.
  const once = vi.fn(() => {
    endLast();
    endOnce();
    throw new Error('no');
  });
  const endOnce = bus.subscribe('a', once);
  const endLast = bus.subscribe('a', last);
  bus.publish('a', 1);
  bus.publish('a', 2);
  expect(once).toHaveBeenCalledExactlyOnceWith(1, 'a');
  expect(last).toHaveBeenCalledExactlyOnceWith(1, 'a');
  expect(log).toHaveBeenCalledWith('[link/bus] subscriber for "a" threw:', new Error('no'));
});
