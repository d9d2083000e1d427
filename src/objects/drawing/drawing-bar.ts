/** The bar above the navigation that says what the tool in use waits for, and ends it. */
import { translateText } from '../../core/i18n/translation';
import { showMapBar } from '../../ui/map-bars';
import { draw, html, icon, nothing } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { speakerLine } from '../../ui/speaker';
import { activeMode, undoableSteps } from './tool-state';
import './drawing-bar.css';

/** An empty text hides the bar. */
export function showDrawingStatus(text: string): void {
  // Hiding also empties the bar, so no old text or button stays in the page.
  draw('drawingStatus', text ? barContent(text) : nothing);
  showMapBar('drawingStatus', text !== '');
}

const undoStep = pageAction('_qToolUndo');
const finishTool = pageAction('_qToolFinish');
const exitTool = pageAction('_qToolExit');

/**
 * Built from the current mode at each call, so a changed drawing shows here only after the status
 * is drawn again. Undo needs a step to take back and Done a mode that can finish, while Exit is
 * there for every tool. Without a mode, the general tools icon stands in.
 */
const barContent = (text: string) => html`
  ${icon(activeMode()?.icon ?? 'tools')}
  <span class="drawing-bar-result">${activeMode()?.result?.() ?? ''}</span>
  <span class="drawing-bar-text" role="status">${speakerLine(activeMode()?.speaker)}${text}</span>
  ${undoableSteps().length > 0 ? barButton('undo', 'back', translateText('Undo'), undoStep, translateText('Undo last')) : nothing}
  ${activeMode()?.finish ? barButton('done', 'check', translateText('Done'), finishTool) : nothing}
  ${barButton('exit', 'close', translateText('Exit'), exitTool, translateText('Exit tool'))}
`;

/**
 * The name ends up in the class and makes only the done button primary. The action is wrapped so
 * that it is called without the click event as an argument.
 */
const barButton = (name: string, glyph: string, label: string, action: typeof undoStep, accessibleName = label) => html`
  <button
    type="button"
    class="ui-btn drawing-bar-${name} ${name === 'done' ? 'primary' : ''}"
    aria-label=${accessibleName}
    @click=${() => action()}
  >
    ${icon(glyph)}<span>${label}</span>
  </button>
`;
