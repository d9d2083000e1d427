/** Shows values in the settings page's controls. A control that the page lacks is skipped. */

export function showValue(id: string, value: string | number): void {
  const control = document.getElementById(id);
  if (control) (control as HTMLInputElement | HTMLSelectElement).value = String(value);
}

export function showTick(id: string, on: boolean): void {
  const control = document.getElementById(id);
  if (control) (control as HTMLInputElement).checked = on;
}

/** In a switch, or in a select whose options are "on" and "off" or the choices. */
export function showChoice(id: string, choice: string | boolean): void {
  if (typeof choice === 'string') showValue(id, choice);
  else if (document.getElementById(id) instanceof HTMLSelectElement) showValue(id, choice ? 'on' : 'off');
  else showTick(id, choice);
}

export function showText(id: string, text: string | number): void {
  const element = document.getElementById(id);
  if (element) element.textContent = String(text);
}

/** One of several buttons of which one is chosen. */
export function showChosen(id: string, isChosen: boolean): void {
  const button = document.getElementById(id);
  button?.classList.toggle('active', isChosen);
  button?.setAttribute('aria-pressed', String(isChosen));
}
