/** Lets the user choose a file. */
export function pickFile(accept: string, use: (file: File) => unknown): void {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, hidden: true });
  input.addEventListener('cancel', () => input.remove());
  input.addEventListener('change', () => {
    const [file] = input.files ?? [];
    input.remove();
    if (file) use(file);
  });
  document.body.append(input); // some browsers open the picker only for what is in the page
  input.click();
}
