/** Tells the other tabs that an archive was added, renamed or deleted. */
const channel = new BroadcastChannel('quarlith-archives');

export const tellOtherTabs = (): void => channel.postMessage('changed');

export function onChangeInOtherTab(listener: () => void): void {
  channel.onmessage = listener;
}
