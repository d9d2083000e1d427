/** Says who speaks where it isn't the app: a line of its own, above what a plugin wants the user to read. */
import { html, nothing } from './markup';
import './speaker.css';

export const speakerLine = (speaker = '') => (speaker ? html`<span class="ui-speaker">${speaker}</span>` : nothing);
