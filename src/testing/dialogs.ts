import { eventually } from './eventually';

/**
 * Waits for the dialog that has this button and says this text, presses the button, and returns all that the dialog
 * said. The button is named by its part, "ok" or "cancel", or by its label.
 */
export const answerDialog = (button: string, text = ''): Promise<string> =>
  eventually(() => {
    const box = document.querySelector('.q-dlg-backdrop.open .q-dlg');
    const said = box?.textContent?.trim().replace(/\s+/g, ' ') ?? '';
    const buttons = [...(box?.querySelectorAll('button') ?? [])];
    const found = buttons.find(({ dataset, textContent }) => [dataset.act, textContent?.trim()].includes(button));
    if (!found || !said.includes(text)) throw new Error(`no dialog with “${button}” and “${text}”, but “${said}”`);
    found.click();
    return said;
  });
