/** The line that follows an import or an export. Both lists of offline maps have one, and either can be open. */

export function showArchiveStatus(text: string): void {
  for (const line of document.querySelectorAll('.archive-status')) line.textContent = text;
}
