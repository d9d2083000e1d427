/** Calls itself without end. */
export function activate() {
  activate();
}
