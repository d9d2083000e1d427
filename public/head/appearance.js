// Runs before the first paint, so that the page appears in the user's theme and accent at once.
(() => {
  try {
    const root = document.documentElement;
    const theme = localStorage.getItem('quarlith_theme');
    const deviceTheme = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
    root.dataset.theme = theme === 'dark' || theme === 'light' ? theme : deviceTheme;
    const accent = localStorage.getItem('quarlith_accent');
    if (['amber', 'green', 'teal', 'blue', 'violet'].includes(accent)) root.dataset.accent = accent;
    // Night vision is lost to a single bright frame.
    const { nightMode } = JSON.parse(localStorage.getItem('quarlith_settings_mirror')) ?? {};
    if (['on', 'red'].includes(nightMode)) root.dataset.nightmode = nightMode;
    if (nightMode === 'auto' && deviceTheme === 'dark') root.dataset.nightmode = 'on';
  } catch {
    // Without local storage the markup's own appearance stays.
  }
})();
