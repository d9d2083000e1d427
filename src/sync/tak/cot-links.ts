/**
 * The links that carry CoT events as they are: to a TAK server, and to the local TAK network. Each registers here, and what
 * is for everybody on them goes to all that are open.
 */
export type CotLink = {
  isOpen(): boolean;
  /** True when the link took it. */
  send(event: string): boolean;
};

const links = new Set<CotLink>();

export function registerCotLink(link: CotLink): void {
  links.add(link);
}

const openLinks = (): CotLink[] => [...links].filter((link) => link.isOpen());

export const isCotLinkOpen = (): boolean => openLinks().length > 0;

export const relayCotToTakLinks = (event: string): boolean => openLinks().filter((link) => link.send(event)).length > 0;
