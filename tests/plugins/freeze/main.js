/** Calls what never returns, and what nothing can interrupt. */
export function activate(quarl) {
  quarl.ui.button({
    label: 'Freeze',
    onClick() {
      Array.prototype.indexOf.call({ length: 2 ** 53 - 1 }, 5);
    },
  });
}
