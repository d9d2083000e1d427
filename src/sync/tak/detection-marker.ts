/** How the reports of detectors look on the map: the surer the detector is, the warmer the colour. */
import { unknownName } from '../../core/i18n/unknown-name';
import { html, nothing, svg } from '../../ui/markup';
import { isFriendlyTrack, type TakContact } from './contacts';

type Tier = { tier: 'track' | 'auto' | 'review' | 'low'; fill: string; stroke: string };

const usualThresholds = { autoalert: 0.85, review: 0.6 };

type Score = Pick<TakContact, 'score' | 'cot_type' | 'thresholds'>;

export function detectionTier({ score, cot_type, thresholds }: Score): Tier {
  const sureness = score ?? 1;
  if (isFriendlyTrack({ cot_type })) return { tier: 'track', fill: '#3b82f6', stroke: '#1d4ed8' };
  if (sureness >= (thresholds?.autoalert ?? usualThresholds.autoalert)) {
    return { tier: 'auto', fill: '#ef4444', stroke: '#991b1b' };
  }
  if (sureness >= (thresholds?.review ?? usualThresholds.review)) {
    return { tier: 'review', fill: '#f59e0b', stroke: '#92400e' };
  }
  return { tier: 'low', fill: '#64748b', stroke: '#334155' };
}

/** One that was accepted has a green ring. */
export function detectionIconSvg(score: Score, isAccepted: boolean) {
  const { fill, stroke } = detectionTier(score);
  const size = isAccepted ? 36 : 28;
  const middle = size / 2;
  return html`
    <svg class="detection-icon" width=${size} height=${size} viewBox="0 0 ${size} ${size}" aria-hidden="true">
      ${
        isAccepted
          ? svg`<circle cx=${middle} cy=${middle} r="15.5" fill="none" stroke="#22c55e" stroke-width="3.5"></circle>`
          : nothing
      }
      <circle cx=${middle} cy=${middle} r="12" fill=${fill} fill-opacity="0.9" stroke=${stroke} stroke-width="2"></circle>
      <text x=${middle} y=${middle} dy="0.36em" text-anchor="middle" font-size="14" font-weight="700" fill="#fff">!</text>
    </svg>`;
}

const percent = (share: number): string => `${Math.round(share * 100)}%`;

/** Plain text, for the tooltip. */
export function detectionLabel(contact: TakContact): string {
  const { uid, callsign, score, thermal_score: thermal, rgb_score: camera, remarks } = contact;
  if (isFriendlyTrack(contact)) return callsign || uid;
  const facts = [
    callsign || unknownName(),
    score == null ? '' : percent(score),
    thermal == null ? '' : `T:${percent(thermal)}`,
    camera == null ? '' : `AF:${percent(camera)}`,
  ];
  return [facts.filter(Boolean).join(' · '), remarks].filter(Boolean).join(' ');
}
