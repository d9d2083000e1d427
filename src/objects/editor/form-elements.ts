/** The elements of the edit dialog and the style editor, which are always on the page. */
export const element = (id: string) => document.getElementById(id) as HTMLElement;

export const control = <Control extends HTMLInputElement | HTMLSelectElement = HTMLInputElement>(id: string): Control =>
  document.getElementById(id) as Control;
