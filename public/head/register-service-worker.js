// Registers the service worker after the page's load event; a failure only warns.
if ('serviceWorker' in navigator) {
  window.addEventListener('load', () => {
    navigator.serviceWorker
      .register('/service-worker.js', { scope: '/' })
      .catch((error) => console.warn('SW registration failed:', error));
  });
}
