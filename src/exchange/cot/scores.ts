/** How sure a detector is: from its own block in the event, or from the remarks, where older ones write it. */
import type { CotDetail, CotDetection } from './cot-record';

type Scores = Required<Pick<CotDetection, 'score' | 'thermal_score' | 'rgb_score'>>;
type Report = Scores & Required<Pick<CotDetection, 'via' | 'thresholds' | 'tier' | 'source' | 'mission' | 'media'>>;

/** Of the detector's block. */
const knownSchema = 1;

function numberAfter(word: string, text: string): number | null {
  const number = Number.parseFloat(new RegExp(`${word}[:\\s]+([\\d.]+)`, 'i').exec(text)?.[1] ?? '');
  return Number.isFinite(number) ? Number(number.toFixed(4)) : null;
}

export function scoresFromRemarks(remarks: string): Scores {
  const rgb_score = numberAfter('ArcFace', remarks);
  const percentage = /Conf[:\s]+(\d+)%/i.exec(remarks)?.[1];
  const last = /(?<!\d)\d+\.\d+$/.exec(remarks.trimEnd())?.[0];
  return {
    score: percentage ? Number(percentage) / 100 : (rgb_score ?? (last ? Number(Number(last).toFixed(4)) : 1)),
    thermal_score: numberAfter('Thermal', remarks),
    rgb_score,
  };
}

export function readDetectionScores({ sord, remarks }: CotDetail): Report {
  if (sord && sord.schema !== knownSchema) {
    console.warn(
      `[link/cot-detail] sord schema ${sord.schema} is not schema ${knownSchema}: only the recognized fields are read. ` +
        'Update QUARLITH if detection scores look wrong.',
    );
  }
  const { thresholds = null, tier = null, source = null, mission = null, media = null } = sord ?? {};
  const block = { thresholds, tier, source, mission, media };
  if (sord?.scores.composite == null) return { ...block, ...scoresFromRemarks(remarks), via: 'remarks' };
  const { composite: score, thermal: thermal_score, reid: rgb_score } = sord.scores;
  return { ...block, score, thermal_score, rgb_score, via: 'sord' };
}
