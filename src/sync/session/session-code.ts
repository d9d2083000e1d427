/** The code that names a session and lets people in, and the call signs that the app suggests. */

/** Without letters and digits that look alike. */
const sessionCodeAlphabet = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789+=*#$%@-';
export const codeLength = 10;

export function generateSessionCode(): string {
  let code = '';
  while (code.length < codeLength) {
    for (const byte of crypto.getRandomValues(new Uint8Array(20))) {
      if (byte < 240) code += sessionCodeAlphabet[byte % 40]; // so that each is as likely as the others
    }
  }
  return code.slice(0, codeLength);
}

/** What was typed, as all members write it. It may be shorter. */
export const normalizeSessionCode = (code: unknown): string =>
  String(code ?? '')
    .toUpperCase()
    .replace(/[^A-Z0-9+=*#$%@-]/g, '')
    .slice(0, codeLength);

/** For codes that a camera reads: anything may be in sight. */
export const isValidSessionCode = (text: unknown): boolean =>
  /^[A-Z0-9+=*#$%@-]{10}$/.test(
    String(text ?? '')
      .trim()
      .toUpperCase(),
  );

const callsignWords =
  'Alpine Anchor Badger Beacon Cedar Compass Condor Delta Ember Falcon Granite Harbor Juniper Kestrel Lantern Meridian Polaris Osprey Pioneer Quarry Ranger Summit Timber Vector'.split(
    ' ',
  );

export const suggestCallsign = (random = Math.random): string =>
  `${callsignWords[Math.floor(random() * callsignWords.length)]}-${10 + Math.floor(random() * 90)}`;
