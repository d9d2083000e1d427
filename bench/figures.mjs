/** Larger maps keep a machine without a graphics card busy all the time, whatever the page does. */
export const viewport = { width: 640, height: 400 };

export const median = (values) => {
  const sorted = [...values].sort((a, b) => a - b);
  return (sorted[Math.floor((sorted.length - 1) / 2)] + sorted[Math.ceil((sorted.length - 1) / 2)]) / 2;
};
