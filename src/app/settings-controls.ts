/** The settings page's controls: the values they give, and showing values in them. A control that the page lacks is skipped. */

/** The value when it is one of the choices, else the fallback. */
export const oneOf = <Choice>(choices: readonly Choice[], value: unknown, fallback: Choice): Choice =>
  choices.includes(value as Choice) ? (value as Choice) : fallback;

export function showValue(id: string, value: string | number): void {
  const control = document.getElementById(id);
  if (control) (control as HTMLInputElement | HTMLSelectElement).value = String(value);
}

export function showTick(id: string, on: boolean): void {
  const control = document.getElementById(id);
  if (control) (control as HTMLInputElement).checked = on;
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
