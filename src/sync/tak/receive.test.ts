import { expect, test } from 'vitest';
import frames from '../../testing/tak-frames.json';
import { isCotLinkOpen, registerTeamLink } from '../links/link-list';
import { listTakContacts } from './contacts';
import { addCotTap } from './frame-taps';
import { sendCotText } from './plugin-links';
import { receiveCot } from './receive';
import { disconnectTakServer } from './server-link';

test('a link that registers keeps its people when another one closes, and plugins hear it and reach it', () => {
  const { xml } = frames.person;
  const link = { isOpen: true, sent: [] as string[] };
  registerTeamLink({
    status: () => (link.isOpen ? 'open' : 'closed'),
    hearsCot: true,
    sendCot: (event) => link.sent.push(event) > 0,
  });
  const heard: unknown[] = [];
  addCotTap((...frame) => heard.push(frame));
  receiveCot(xml, 'new', 'radio');
  expect(heard).toEqual([[xml, 'radio']]);
  expect([isCotLinkOpen(), sendCotText(xml), link.sent]).toEqual([true, true, [xml]]);
  disconnectTakServer();
  expect(listTakContacts()).toMatchObject([{ uid: 'ANDROID-1' }]);
  link.isOpen = false;
  disconnectTakServer();
  expect(listTakContacts()).toEqual([]);
});
