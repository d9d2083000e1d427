/** Selects whose value may be none of their choices: it comes from files, other languages and other devices too. */

/** A value that isn't among the choices gets a choice of its own, so that saving keeps it. */
export function choose(select: HTMLSelectElement, value: unknown, label = String(value)): void {
  const text = String(value ?? '');
  if (text === '') return;
  if (![...select.options].some((option) => option.value === text)) {
    const option = new Option(label, text);
    option.dataset.kept = '';
    select.append(option);
  }
  select.value = text;
}

export function dropKeptChoices(root: ParentNode): void {
  for (const option of root.querySelectorAll('option[data-kept]')) option.remove();
}
