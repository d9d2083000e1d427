/**
 * The stored session, which keeps the user signed in. The Android shell has a copy in the app's private folder, for when
 * the browser has lost its storage.
 */
import { decodeBase64, encodeBase64Now } from '../../core/base64';
import { attempt } from '../../core/error-log';
import { host } from '../../core/host';
import { moduleState } from '../../core/module-state';
import { accountRecordKey, kvStore } from '../../core/storage/key-value-store';
import type { Session } from './account-state';

type AccountRecord = Omit<Session, 'isRemembered'>;

const file = { directory: 'DATA', path: 'account.json' } as const;
const state = moduleState(() => ({ fileChange: Promise.resolve() }));

const textOrNull = (value: unknown): string | null => (typeof value === 'string' && value ? value : null);

/** Also of what the service says of a user. */
export function readAccountRecord(value: unknown): AccountRecord {
  const { email, callsign, sessionToken } = (value ?? {}) as Partial<Record<keyof AccountRecord, unknown>>;
  return { email: textOrNull(email), callsign: textOrNull(callsign), sessionToken: textOrNull(sessionToken) };
}

async function readFileCopy(): Promise<unknown> {
  const { data } = (await host().files?.readFile(file)) ?? {};
  return data && JSON.parse(new TextDecoder().decode(decodeBase64(data)));
}

/** One after another, so that the last one holds. */
function changeFileCopy(record: AccountRecord | null): void {
  const { files } = host();
  if (!files) return;
  const data = record && encodeBase64Now(new TextEncoder().encode(JSON.stringify(record)));
  state.fileChange = state.fileChange.then(async () => {
    // A file that can't be written or isn't there changes nothing for the user.
    await (data ? files.writeFile({ ...file, data }) : files.deleteFile(file)).catch(() => {});
  });
}

export async function loadAccountRecord(): Promise<AccountRecord> {
  const stored = await kvStore.getItem(accountRecordKey).catch(() => null);
  return readAccountRecord(stored ?? (await readFileCopy().catch(() => null)));
}

/** With `replaced`, only while that token is stored: another tab may have signed out meanwhile. */
export async function saveAccountRecord(session: Session, replaced?: string | null): Promise<void> {
  const record = readAccountRecord(session);
  changeFileCopy(record);
  await attempt('account-save', () =>
    kvStore.runStep(async (step) => {
      const stored = readAccountRecord(await step.get(accountRecordKey));
      if (replaced === undefined || stored.sessionToken === replaced) await step.put(accountRecordKey, record);
    }),
  );
}

export async function removeAccountRecord(): Promise<void> {
  changeFileCopy(null);
  await attempt('account-remove', () => kvStore.removeItem(accountRecordKey));
}
