/** The links to TAK devices. Each registers here, and what is for everybody goes to all that are open. */
import { clearTakContacts } from './contacts';

export type CotLink = {
  isOpen(): boolean;
  /** For links that carry CoT events as they are. True when the link took it. */
  send?(event: string): boolean;
  /** For one device alone, which gets items whole. */
  isDirect?: boolean;
};

const links = new Set<CotLink>();

export function registerCotLink(link: CotLink): void {
  links.add(link);
}

const openLinks = (): CotLink[] => [...links].filter((link) => link.isOpen());

/** Whether a link takes events as they are: that to a TAK server, or to the local TAK network. */
export const isCotLinkOpen = (): boolean => openLinks().some(({ send }) => send);

export const relayCotToTakLinks = (event: string): boolean =>
  openLinks().filter((link) => link.send?.(event)).length > 0;

/** After a link was closed: nobody is left who would tell where people are now. */
export function forgetUnheardContacts(): void {
  if (openLinks().length === 0) clearTakContacts();
}
