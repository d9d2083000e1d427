import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { fakeGeolocation, fixAt } from '../../testing/geolocation';
import { fakeLocationPlugin } from '../../testing/location-plugin';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { addPageActions } from '../../ui/page-actions';
import { gps } from '../position/gps-state';
import { receiveFix } from '../position/own-position';
import { turnGpsOff } from '../position/position-watch';
import { showFindYourMapPrompt } from './find-your-map';
import './follow-modes';

const toggleSearch = vi.fn();
addPageActions({ toggleSearch });

beforeEach(() => showSmallMap());
afterEach(() => {
  turnGpsOff();
  removeSmallMap();
});

const press = (id: string) => document.getElementById(id)?.click();

test('the prompt is there once, and goes with what was chosen', async () => {
  showFindYourMapPrompt();
  showFindYourMapPrompt();
  expect(document.querySelectorAll('#locPrompt')).toHaveLength(1);
  press('lpSearch');
  expect(toggleSearch).toHaveBeenCalledOnce();
  await eventually(() => expect(document.getElementById('locPrompt')).toBeNull());
});

test('who is found through the locate button needs the prompt no longer', async () => {
  showFindYourMapPrompt();
  receiveFix(fixAt(46.6, 8.1), 'watch');
  await eventually(() => expect(document.getElementById('locPrompt')).toBeNull());
});

test('a slow first position is waited for, and the map follows it', async () => {
  const device = fakeGeolocation();
  showFindYourMapPrompt();
  press('lpLocate');
  await eventually(() => expect(device.reads).not.toHaveLength(0));
  device.refuse(3);
  await eventually(() => expect(device.watches.size).toBe(1));
  expect([gps.gpsMode, document.getElementById('qStatusBanner')]).toEqual(['locked', null]);
  device.report(fixAt(46.6, 8.1));
  expect(gps.isFollowing).toBe(true);
});

test('when location was switched off meanwhile, the failure is explained', async () => {
  let servicesEnabled = true;
  const { plugin } = fakeLocationPlugin({
    diagnostics: async () => ({ fine: true, servicesEnabled }),
    startUpdates: async () => {
      servicesEnabled = false;
      throw Object.assign(new Error('no position'), { code: 2 });
    },
  });
  setHost({ kind: 'android', location: plugin });
  showFindYourMapPrompt();
  press('lpLocate');
  expect(await answerDialog('Close')).toContain('Location is turned off');
  expect(gps.gpsMode).toBe('off');
});
