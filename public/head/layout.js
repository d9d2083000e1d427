// Runs before the first paint: the desktop workspace must not show the phone's layout first.
// `src/shell/desktop/layout.ts` follows the window from here on, with the same question.
if (matchMedia('(pointer: fine) and (min-width: 1024px)').matches) document.documentElement.dataset.shell = 'desktop';
