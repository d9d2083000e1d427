/** Lets the user choose a file. `cancelled` is called when they choose none. */
export function pickFile(accept: string, use: (file: File) => unknown, cancelled = (): void => {}): void {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, hidden: true });
  input.addEventListener('cancel', () => {
    input.remove();
    cancelled();
  });
  input.addEventListener('change', () => {
    const [file] = input.files ?? [];
    input.remove();
    if (file) use(file);
    else cancelled();
  });
  document.body.append(input); // some browsers open the picker only for what is in the page
  input.click();
}
