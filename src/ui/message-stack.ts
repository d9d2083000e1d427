/** Where messages appear, one above the other: over every panel, beside the map's buttons and above its bars. */
import './message-stack.css';

export function addMessage(message: HTMLElement): void {
  let stack = document.getElementById('qMessages');
  if (!stack) {
    stack = Object.assign(document.createElement('div'), { id: 'qMessages' });
    document.body.append(stack);
  }
  stack.append(message);
}
