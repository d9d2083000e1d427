// Buttons are there before the app answers. It repeats the last press (`repeatEarlyPress`), unless another one went elsewhere.
window.onclick = ({ target }) => {
  window.earlyPress?.removeAttribute('aria-busy');
  window.earlyPress = target.closest('[data-click]');
  window.earlyPress?.setAttribute('aria-busy', 'true');
};
