/*
 * Plays scripts of pointer events and pauses to the long-press detector and counts the presses it
 * reports. In a script a number moves the fake clock on, and a pair sends an event with the fields
 * that differ from a plain touch. The detector listens for pointer events itself, while the menu
 * event is handed to it by a call.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createLongPressDetector } from './long-press';

beforeEach(() => {
  vi.useFakeTimers();
});

type Fields = { pointerId?: number; pointerType?: string; clientX?: number; clientY?: number; button?: number };
type Step = number | [type: string, fields?: Fields];

/** Numbers are milliseconds that pass. */
function play(steps: Step[], blocked = () => false) {
  const onLongPress = vi.fn();
  const detector = createLongPressDetector({ onLongPress, blocked });
  // A bare event target has no `closest`, so no press is taken for one on a button.
  const canvas = new EventTarget();
  detector.attach(canvas as HTMLElement);
  for (const step of steps) {
    if (typeof step === 'number') {
      vi.advanceTimersByTime(step);
      continue;
    }
    const [type, fields] = step;
    const pointer = { pointerId: 1, pointerType: 'touch', clientX: 50, clientY: 60, button: 0, ...fields };
    const event = Object.assign(new Event(type), pointer) as unknown as MouseEvent;
    if (type === 'contextmenu') detector.handleContextMenu(event);
    else canvas.dispatchEvent(event);
  }
  return onLongPress;
}

const second = { pointerId: 2 };
/**
 * Two events take the same finger away. A counter would stand at -1 after them, and two fingers
 * that follow would pass for one.
 */
const tap: Step[] = [['pointerdown'], ['pointerup'], ['pointerleave']];

// The limits are exact: 550 milliseconds are a hold and 549 are not, a drift from 50 to 60 is
// within the 10 pixels and one to 61 is not. A cancelled touch stops the timer but keeps the
// press, so the first menu event counts it and the second finds none.
test.each<[string, number, Step[]]>([
  ['a hold counts once, however long', 1, [['pointerdown'], 550, 2000, ['pointerup']]],
  ['a tap is none', 0, [['pointerdown'], 549, ['pointerup'], 2000]],
  ['a small drift is allowed', 1, [['pointerdown'], ['pointermove', { clientX: 60 }], 550]],
  ['a drag is none', 0, [['pointerdown'], ['pointermove', { clientX: 61 }], 550]],
  ['two fingers are none', 0, [['pointerdown'], 100, ['pointerdown', second], 550]],
  [
    'nor is a tap with a finger down',
    0,
    [...tap, ['pointerdown'], ['pointermove', { clientX: 99 }], ['pointerdown', second], 550],
  ],
  ['the right button is none', 0, [['pointerdown', { pointerType: 'mouse', button: 2 }], 550]],
  [
    'the menu event ends a touch that the browser took over',
    1,
    [['pointerdown'], 400, ['pointercancel'], ['pointerleave'], 900, ['contextmenu'], ['contextmenu']],
  ],
  ['the menu event after a counted hold adds nothing', 1, [['pointerdown'], 550, ['contextmenu']]],
  [
    'the menu event of a mouse is none',
    0,
    [
      ['pointerdown', { pointerType: 'mouse' }],
      ['contextmenu', { pointerType: 'mouse' }],
    ],
  ],
])('%s', (_, presses, steps) => {
  expect(play(steps)).toHaveBeenCalledTimes(presses);
});

test('reports where the press began', () => {
  expect(play([['pointerdown'], ['pointermove', { clientX: 55 }], 550])).toHaveBeenCalledWith({ x: 50, y: 60 });
});

test('a panel that opens during the hold ends it', () => {
  // The first answer is for the finger going down, the second for the end of the hold. The press
  // is dropped before that second question, so the menu event finds nothing to report.
  const blocked = vi.fn().mockReturnValueOnce(false).mockReturnValue(true);
  expect(play([['pointerdown'], 550, ['contextmenu']], blocked)).not.toHaveBeenCalled();
});
