/** The other links of the team, below the session. They run beside it. */
import { draw, html } from '../../ui/markup';
import { atakSection } from './links/atak';
import { droneSection } from './links/drones';
import { meshRadioSection, radioSectionId } from './links/mesh-radio';
import { nearbyTakSection } from './links/nearby-tak';
import { takServerSection } from './links/tak-server';
import './link-sections.css';

/**
 * Each section reads the state of its link during the call, so calling this again after a change
 * is enough to update the page.
 */
export function renderLinkSections(): void {
  draw(
    'syncLinks',
    html`${droneSection()}${takServerSection()}${nearbyTakSection()}${meshRadioSection()}${atakSection()}`,
  );
}

export function showRadioSection(): void {
  const section = document.getElementById(radioSectionId) as HTMLDetailsElement;
  // Opened before scrolling, so that the page already has its full height. The sections must have
  // been drawn by then.
  section.open = true;
  section.scrollIntoView({ behavior: 'smooth', block: 'start' });
}
