/** Draws a QR code for another phone's camera. */

/** In CSS pixels. */
const smallestCode = 280;

/** Fills the canvas's place. Each module takes a whole number of the screen's pixels, so that its edges stay sharp. */
export function drawQrCode(canvasId: string, modules: boolean[][]): void {
  const canvas = document.getElementById(canvasId) as HTMLCanvasElement | null;
  const place = canvas?.parentElement;
  const brush = canvas?.getContext('2d');
  if (!canvas || !place || !brush) throw new Error('no canvas to draw on');
  const pixelsFor = (width: number): number => (width * devicePixelRatio) / modules.length;
  const scale = Math.max(Math.floor(pixelsFor(place.clientWidth)), Math.ceil(pixelsFor(smallestCode)));
  canvas.width = canvas.height = modules.length * scale;
  canvas.style.width = `${canvas.width / devicePixelRatio}px`;
  brush.fillStyle = 'white';
  brush.fillRect(0, 0, canvas.width, canvas.height);
  brush.fillStyle = 'black';
  modules.forEach((row, y) => {
    row.forEach((isDark, x) => {
      if (isDark) brush.fillRect(x * scale, y * scale, scale, scale);
    });
  });
}
