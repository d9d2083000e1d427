/** The help: questions with their answers, by category, and a search in them. */
import { onLocaleChange, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { services } from '../../core/services';
import { draw, html, icon } from '../../ui/markup';
import { findPageAction } from '../../ui/page-actions';
import { closePanel, openPanelOver } from '../../ui/sheets';
import { showServiceLink } from '../service-link';
import { answerOf, filterHelpTopics, type HelpTopic, helpCategories, usefulTopics } from './help-topics';
import './help-panel.css';

const state = moduleState(() => ({
  query: '',
  /** The ids of the topics whose answers are shown. */
  expanded: new Set<string>(),
}));

// The search runs on translated texts, so a new language can change which topics match and not
// just their wording.
onLocaleChange(renderHelpList);

/** Other sheets stay open: the help is often about them. With a query, it shows what there is on that. */
export function openHelp(query?: string): void {
  // Without a query the last one stays, in the state and in the field alike.
  if (query) {
    state.query = query;
    (document.getElementById('helpFilter') as HTMLInputElement).value = query;
  }
  showServiceLink('helpDocumentation', services.documentation);
  // Drawn at each opening, since page actions may have been added after the last drawing and bring
  // topics with them.
  renderHelpList();
  openPanelOver('helpPanel');
  // On a touch screen the keyboard would cover the questions.
  if (!matchMedia('(pointer: coarse)').matches) setTimeout(() => document.getElementById('helpFilter')?.focus(), 60);
}

export const closeHelp = (): void => closePanel('helpPanel');

export function filterHelp(query: string): void {
  state.query = query;
  renderHelpList();
}

function renderHelpList(): void {
  const topics = filterHelpTopics(usefulTopics(), state.query);
  // The names compared here are untranslated; translation waits until the heading is drawn. The
  // groups follow helpCategories, and those without a hit are left out.
  const groups = helpCategories
    .map((category) => ({ category, entries: topics.filter(({ cat }) => cat === category) }))
    .filter(({ entries }) => entries.length > 0);
  draw('helpList', groups.length > 0 ? html`${groups.map(categoryGroup)}` : nothingFound());
}

/**
 * The query goes in as text, so typed markup shows as it was typed. Feedback is suggested when the
 * page has that action.
 */
const nothingFound = () => html`
  <p class="ui-empty" role="status">
    ${translateText('Nothing matches “{query}”.', { query: state.query })}<br />
    ${
      findPageAction('sendFeedback')
        ? translateText('Try a different word, or send feedback and ask.')
        : translateText('Try a different word.')
    }
  </p>
`;

const categoryGroup = ({ category, entries }: { category: string; entries: HelpTopic[] }) => html`
  <h3 class="help-cat ui-section-title">${translateText(category)}</h3>
  <div class="ui-group">${entries.map(topicEntry)}</div>
`;

function topicEntry(topic: HelpTopic) {
  const { id, q } = topic;
  const isOpen = state.expanded.has(id);
  const toggle = (): void => {
    // delete returns false if the id wasn't in the set: the answer was closed and is opened now.
    // If it returns true, the answer is closed already.
    if (!state.expanded.delete(id)) state.expanded.add(id);
    renderHelpList();
  };
  // The answer is in the markup whether it is open or not; the class and aria-expanded tell the
  // two states apart.
  return html`
    <div class="help-entry ${isOpen ? 'open' : ''}" data-id=${id}>
      <button type="button" class="help-q ui-row" aria-expanded=${isOpen} @click=${toggle}>
        <span class="ui-row-text ui-row-label">${translateText(q)}</span>
        <span class="help-chevron">${icon('chevron_right')}</span>
      </button>
      <p class="help-a">${answerOf(topic)}</p>
    </div>
  `;
}
