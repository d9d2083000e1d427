/** Larger maps keep a machine without a graphics card busy all the time, whatever the page does. */
export const viewport = { width: 640, height: 400 };

export const median = (values) => {
  const sorted = [...values].sort((a, b) => a - b);
  return (sorted[Math.floor((sorted.length - 1) / 2)] + sorted[Math.ceil((sorted.length - 1) / 2)]) / 2;
};

/** A run of all groups has little time for each. */
export const pace = { isHurried: false };

/** For how long the map is moved. */
export const movingSeconds = () => (pace.isHurried ? 4 : 10);

/**
 * Counts the rounds of a measurement, as many as fit into this time; a median takes three. In a hurry two have to do, and
 * one for pages that are measured at the same time, `isSteady`.
 */
export function* rounds(seconds, { isSteady = false } = {}) {
  const least = pace.isHurried ? (isSteady ? 1 : 2) : 3;
  const end = pace.isHurried ? 0 : performance.now() + seconds * 1000;
  for (let round = 0; round < least || (round < 20 && performance.now() < end); round++) {
    if (process.stderr.isTTY) process.stderr.write(`\r  round ${round + 1} \r`);
    yield round;
  }
}

/** What `measure` has answered for each of the two. They take turns, and each goes first in every other round. */
export async function measureInTurns(pair, seconds, measure) {
  const results = [[], []];
  for (const round of rounds(seconds)) {
    for (const place of round % 2 ? [1, 0] : [0, 1]) results[place].push(await measure(pair[place], round));
  }
  return results;
}

/** The median of one figure of such answers. */
export const medianOf = (results, key) => median(results.map((result) => result[key]));

const printCompared = (label, [value, base], unit, baseLabel, limit) =>
  console.log(
    `${label}: ${value.toFixed(0)} ${unit}, ${baseLabel} ${base.toFixed(0)} ${unit}, ratio ${(value / base).toFixed(2)} (aim: ${limit})`,
  );

/** `limit` is the ratio to aim for. */
export const printRatio = (label, times, baseLabel, limit) => printCompared(label, times, 'ms', baseLabel, limit);
export const printFrames = (label, frames, baseLabel, limit) =>
  printCompared(label, frames, 'frames', baseLabel, limit);
