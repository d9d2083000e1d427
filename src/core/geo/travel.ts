/** Advice for people on the way: the next turn and the walking time. */
import { translateText } from '../i18n/translation';
import { normalizeDegrees } from './great-circle';

export type TurnInstruction = {
  kind: 'straight' | 'slight' | 'turn' | 'sharp' | 'uturn';
  side?: 'left' | 'right';
  /** In the user's language. */
  word: string;
};

/** The turn towards a bearing that is relative to the direction of travel. */
export function turnInstruction(relativeBearing: number): TurnInstruction {
  const angle = ((normalizeDegrees(relativeBearing) + 180) % 360) - 180;
  const size = Math.abs(angle);
  if (!Number.isFinite(angle) || size <= 15) return { kind: 'straight', word: translateText('Straight') };
  const isLeft = angle < 0;
  const side = isLeft ? 'left' : 'right';
  if (size <= 45)
    return { kind: 'slight', side, word: isLeft ? translateText('Slight left') : translateText('Slight right') };
  if (size <= 120)
    return { kind: 'turn', side, word: isLeft ? translateText('Turn left') : translateText('Turn right') };
  if (size <= 165)
    return { kind: 'sharp', side, word: isLeft ? translateText('Sharp left') : translateText('Sharp right') };
  return { kind: 'uturn', side, word: translateText('U-turn') };
}

/** Hours on foot at `speed` km/h. Each 100 m of ascent or descent counts as one more kilometre. */
export function estimateTravelHours(metres: number, ascent = 0, descent = 0, speed = 4): number {
  if (!(speed > 0)) return 0;
  const climb = Math.max(0, ascent) + Math.max(0, descent);
  return (Math.max(0, metres) / 1000 + climb / 100) / speed;
}

/** Such as "1 h 5 min". */
export function formatTravelTime(hours: number): string {
  if (!(hours > 0)) return '0 min';
  const minutes = Math.max(1, Math.round(hours * 60));
  if (minutes < 60) return `${minutes} min`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} h${rest ? ` ${rest} min` : ''}`;
}
