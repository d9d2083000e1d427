/** A link of the page to a service of this deployment; without an address it stays hidden. */
export function showServiceLink(id: string, address: string): void {
  const link = document.getElementById(id);
  if (!(link instanceof HTMLAnchorElement) || !address) return;
  link.href = address;
  link.hidden = false;
}
