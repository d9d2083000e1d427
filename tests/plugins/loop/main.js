/** Never lets the app draw. */
export function activate(quarl) {
  quarl.ui.button({
    label: 'Loop',
    onClick() {
      for (;;);
    },
  });
}
