/** Looks for a bridge to TAK devices when the app starts, so that their reports are on the map without a press. */
import { errorText } from '../../core/error-text';
import { discoverBridge } from '../links/bridge-search';

export async function autoConnectAtakBridge(): Promise<void> {
  try {
    const url = await discoverBridge();
    if (!url) return;
    const { connectAtakBridge } = await import('./bridge-link');
    await connectAtakBridge(url, { isTrusted: false });
  } catch (error) {
    console.warn('[atak] discovered bridge did not accept us:', errorText(error));
  }
}
