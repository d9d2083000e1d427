/** Larger maps keep a machine without a graphics card busy all the time, whatever the page does. */
export const viewport = { width: 640, height: 400 };

export const median = (values) => {
  const sorted = [...values].sort((a, b) => a - b);
  return (sorted[Math.floor((sorted.length - 1) / 2)] + sorted[Math.ceil((sorted.length - 1) / 2)]) / 2;
};

/** Counts the rounds of a measurement, as many as fit into this time; a median takes three. */
export function* rounds(seconds) {
  const end = performance.now() + seconds * 1000;
  for (let round = 0; round < 3 || (round < 10 && performance.now() < end); round++) {
    if (process.stderr.isTTY) process.stderr.write(`\r  round ${round + 1} \r`);
    yield round;
  }
}

const printCompared = (label, [value, base], unit, baseLabel, limit) =>
  console.log(
    `${label}: ${value.toFixed(0)} ${unit}, ${baseLabel} ${base.toFixed(0)} ${unit}, ratio ${(value / base).toFixed(2)} (aim: ${limit})`,
  );

/** `limit` is the ratio to aim for. */
export const printRatio = (label, times, baseLabel, limit) => printCompared(label, times, 'ms', baseLabel, limit);
export const printFrames = (label, frames, baseLabel, limit) =>
  printCompared(label, frames, 'frames', baseLabel, limit);
