// Publishes the visible part of the screen as CSS variables: on phones the keyboard and the browser's bars change it.
(() => {
  const root = document.documentElement;
  let lastSignature = '';
  let frame = 0;
  let resizingTimer = 0;

  // Fingers can't zoom this page out. Reloads keep the zoom that it had, and iPhones zoom in on small text fields.
  function holdScale() {
    const viewport = document.querySelector('meta[name="viewport"]');
    viewport.content = 'width=device-width, initial-scale=1, maximum-scale=1, viewport-fit=cover';
  }
  if ('standalone' in navigator) holdScale(); // only browsers on iPhones and iPads know it

  const pixels = (value) => Math.max(0, Math.round(value) || 0);

  function publish() {
    const layoutWidth = window.innerWidth || root.clientWidth || 0;
    const layoutHeight = window.innerHeight || root.clientHeight || 0;
    const visible = window.visualViewport ?? { width: layoutWidth, height: layoutHeight, offsetLeft: 0, offsetTop: 0 };
    const sizes = {
      '--visual-width': visible.width,
      '--visual-height': visible.height,
      '--viewport-left': visible.offsetLeft,
      '--viewport-top': visible.offsetTop,
      '--viewport-right': layoutWidth - visible.width - visible.offsetLeft,
      '--viewport-bottom': layoutHeight - visible.height - visible.offsetTop,
    };
    if (visible.scale > 1) holdScale();
    for (const [name, value] of Object.entries(sizes)) root.style.setProperty(name, `${pixels(value)}px`);
    root.style.setProperty('--app-height', `${pixels(visible.height) || pixels(layoutHeight)}px`);

    const signature = Object.values(sizes).map(pixels).join(':');
    if (signature === lastSignature) return;
    lastSignature = signature;
    window.dispatchEvent(new CustomEvent('quarl:viewportchange'));
  }

  function onChange() {
    root.dataset.resizing = '1';
    clearTimeout(resizingTimer);
    resizingTimer = setTimeout(() => delete root.dataset.resizing, 220);
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(publish);
  }

  publish();
  const passive = { passive: true };
  window.addEventListener('resize', onChange, passive);
  window.addEventListener('orientationchange', onChange, passive);
  document.addEventListener('visibilitychange', onChange, passive);
  window.visualViewport?.addEventListener('resize', onChange, passive);
  window.visualViewport?.addEventListener('scroll', onChange, passive);
})();
