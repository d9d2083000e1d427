/** The boot trace: what start-up did, when and for how long. Diagnostics show it. */
import { moduleState } from './module-state';

export type BootMark = {
  name: string;
  /** Milliseconds since the page started. */
  at: number;
  /** Null for a mark without a duration. */
  ms: number | null;
  extra?: string;
};

const MAX_MARKS = 200;

const state = moduleState(() => ({ marks: [] as BootMark[], dropped: 0 }));

const pageClock = (): number => globalThis.performance?.now() ?? Date.now();

function addMark(mark: BootMark): void {
  if (state.marks.length < MAX_MARKS) state.marks.push(mark);
  else state.dropped += 1;
}

export function markBootStep(name: string, extra?: string): void {
  addMark({ name, at: pageClock(), ms: null, ...(extra === undefined ? {} : { extra }) });
}

/** Records how long `run` took, also when it fails. */
export async function timeBootPhase<Result>(name: string, run: () => Result | Promise<Result>): Promise<Result> {
  const start = pageClock();
  try {
    return await run();
  } finally {
    const end = pageClock();
    addMark({ name, at: end, ms: end - start });
  }
}

export function timeBootPhaseSync<Result>(name: string, run: () => Result): Result {
  const start = pageClock();
  try {
    return run();
  } finally {
    const end = pageClock();
    addMark({ name, at: end, ms: end - start });
  }
}

export const listBootMarks = (): BootMark[] => state.marks.map((mark) => ({ ...mark }));

const column = (ms: number): string => String(Math.round(ms)).padStart(6);

export function formatBootTrace(): string {
  const { marks, dropped } = state;
  if (marks.length === 0) return 'boot trace  (empty — init() never ran)';

  const timed = marks.filter((mark) => mark.ms !== null) as (BootMark & { ms: number })[];
  const slowest = [...timed].sort((a, b) => b.ms - a.ms).slice(0, 8);
  return [
    '▸ boot timeline',
    ...marks.map(({ name, at, ms, extra }) => {
      const duration = ms === null ? '' : ` ${column(ms)} ms`;
      return `${column(at)} ms  ${name}${duration}${extra ? `  ${extra}` : ''}`;
    }),
    ...(slowest.length > 0
      ? ['', '▸ slowest phases', ...slowest.map(({ ms, name }) => `${column(ms)} ms  ${name}`)]
      : []),
    ...(dropped > 0 ? ['', `(${dropped} further marks dropped — MAX_MARKS)`] : []),
  ].join('\n');
}
