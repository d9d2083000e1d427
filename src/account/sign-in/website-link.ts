import { services } from '../../core/services';
import { html, nothing, type TemplateResult } from '../../ui/markup';

/** A link to the service's web site, which opens beside the app. Nothing in a deployment without one. */
export const websiteLink = (path: string, content: TemplateResult | string, className = 'si-link') =>
  services.website
    ? html`<a class=${className} href=${services.website.replace(/\/$/, '') + path} target="_blank" rel="noopener noreferrer">
        ${content}
      </a>`
    : nothing;
