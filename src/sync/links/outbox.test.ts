import { beforeEach, expect, test, vi } from 'vitest';
import { resetModuleState } from '../../core/module-state';
import type { ChatMessage } from './chat-message';
import { type LinkStatus, registerTeamLink } from './link-list';
import { forgetPlace, sayAgain, sayToTakLinks, sendTeamChat } from './outbox';
import { teamEvents } from './team-events';

const minute = 60_000;

/** A link whose other side tells when it has heard all. */
function addLink(place: string) {
  const link = { status: 'closed' as LinkStatus, said: [] as string[], heard: [] as (() => void)[] };
  const take = (text: string, onHeard = () => {}) => link.said.push(text) + link.heard.push(onHeard) > 0;
  registerTeamLink({
    place: () => place,
    status: () => link.status,
    hearsCot: false,
    keepsForMembers: () => place === 'near',
    sendChat: ({ content }, onHeard) => take(content, onHeard),
    sendCot: take,
  });
  return {
    /** What it was sent since it was asked last, and on this change. */
    turn(status: LinkStatus) {
      link.status = status;
      teamEvents.status.tell();
      return link.said.splice(0);
    },
    hear() {
      for (const onHeard of link.heard.splice(0)) onHeard();
    },
  };
}

const [near, away, never] = ['near', 'away', 'never'].map(addLink);
const send = (content: string) => sendTeamChat({ id: content, type: 'text', content } as ChatMessage);

beforeEach(() => {
  vi.useFakeTimers();
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  });
  for (const { turn } of [near, away, never]) turn('closed');
});

test('who is away gets what was said when they are back, also after a reload, until they have heard it', () => {
  away.turn('reconnecting');
  expect(send('stays in the field')).toBe(false);
  expect(sayToTakLinks('verdict')).toBe(true);
  near.turn('open');
  expect(send('found her')).toBe(true);
  expect(near.turn('open')).toEqual(['found her']);
  resetModuleState();
  expect(away.turn('open')).toEqual(['verdict', 'found her']);
  away.turn('reconnecting');
  expect(away.turn('open')).toEqual(['verdict', 'found her']);
  away.hear();
  vi.advanceTimersByTime(minute);
  away.turn('reconnecting');
  expect([away.turn('open'), never.turn('open')]).toEqual([[], []]);
});

test('those who come back one by one within a minute hear it too, and whoever comes later does not', () => {
  near.turn('open');
  send('found her');
  vi.advanceTimersByTime(10 * minute); // alone
  near.turn('open');
  sayAgain('near');
  near.hear();
  vi.advanceTimersByTime(minute / 2);
  sayAgain('near');
  expect(near.turn('open')).toEqual(['found her', 'found her']);
  vi.advanceTimersByTime(minute / 2);
  sayAgain('near');
  expect(near.turn('open')).toEqual([]);
});

test('the chat that is kept for members pushes out nothing that nobody has heard elsewhere', () => {
  near.turn('open');
  away.turn('reconnecting');
  for (let count = 0; count < 120; count++) {
    send(`text ${count}`);
    near.hear();
  }
  expect(away.turn('open')).toHaveLength(120);
});

test('nothing waits for longer than a day, nor for a place that the user has left', () => {
  near.turn('open');
  for (const leave of [() => forgetPlace('away'), () => vi.advanceTimersByTime(24 * 60 * minute)]) {
    away.turn('reconnecting');
    send('found her');
    leave();
    expect(away.turn('open')).toEqual([]);
  }
});

test('what could not be stored waits as long as the page', () => {
  vi.stubGlobal('localStorage', undefined);
  near.turn('open');
  away.turn('reconnecting');
  send('found her');
  expect(away.turn('open')).toEqual(['found her']);
});
