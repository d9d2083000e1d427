/** Larger maps keep a machine without a graphics card busy all the time, whatever the page does. */
export const viewport = { width: 640, height: 400 };

export const median = (values) => {
  const sorted = [...values].sort((a, b) => a - b);
  return (sorted[Math.floor((sorted.length - 1) / 2)] + sorted[Math.ceil((sorted.length - 1) / 2)]) / 2;
};

/** `limit` is the ratio to aim for. */
export const printRatio = (label, [time, base], baseLabel, limit) =>
  console.log(
    `${label}: ${time.toFixed(0)} ms, ${baseLabel} ${base.toFixed(0)} ms, ratio ${(time / base).toFixed(2)} (aim: ${limit})`,
  );
