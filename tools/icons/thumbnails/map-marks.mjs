/** What some maps draw on top: summits, buoys, airspace and the like. `place` turns a spot of the landscape into pixels. */
import { places } from './landscape.mjs';

/**
 * Returns a painter for the `extra` of a style, which `paintMap` calls after the ways and before
 * the labels. `place` moves only the position, so the triangles keep their size in pixels whatever
 * the span.
 */
export function drawPeaks(ink, positions) {
  return (context, place) => {
    context.fillStyle = ink;
    for (const position of positions) {
      const [x, y] = place(position);
      context.beginPath();
      context.moveTo(x, y - 9);
      context.lineTo(x + 9, y + 7);
      context.lineTo(x - 9, y + 7);
      context.fill();
    }
  };
}

export function drawSoundings(ink) {
  return (context, place) => {
    Object.assign(context, { fillStyle: ink, font: 'italic 500 17px Inter', textAlign: 'center' });
    // Position and depth in metres. The depths are fixed and not taken from `heightAt`, so a
    // change of the coast does not reach them. Spots with a negative x show only in views that
    // reach left of 0.
    const soundings = [
      [-40, 110, 21],
      [-18, 142, 17],
      [-46, 176, 38],
      [0, 208, 12],
      [-30, 232, 44],
      [32, 226, 15],
      [14, 262, 31],
      [70, 264, 9],
    ];
    for (const [x, y, depth] of soundings) context.fillText(depth, ...place([x, y]));
  };
}

/** A lateral buoy: a body in its colour with a top mark. */
function drawBuoy(context, [x, y], ink) {
  Object.assign(context, { fillStyle: ink, strokeStyle: '#1c1c1c', lineWidth: 2 });
  context.beginPath();
  context.moveTo(x - 11, y + 13);
  context.lineTo(x - 5, y - 12);
  context.lineTo(x + 5, y - 12);
  context.lineTo(x + 11, y + 13);
  context.closePath();
  context.fill();
  context.stroke();
  context.beginPath();
  // An angle of 7 is more than a full turn of about 6.28, which the canvas draws as a closed
  // circle. The other circles here do the same.
  context.arc(x, y - 19, 5, 0, 7);
  context.fill();
  context.stroke();
}

export function drawSeamarks(context, place) {
  const light = place([64, 148]);
  context.fillStyle = 'rgb(180 40 160 / 0.85)';
  context.beginPath();
  context.moveTo(...light);
  // Canvas angles run clockwise from the right, so 1.9 to 2.5 is a beam from about 109 to 143
  // degrees, towards the sea in the lower left. The move to the centre before it makes the arc a
  // sector.
  context.arc(...light, 46, 1.9, 2.5);
  context.fill();
  // The lamp is painted after the beam, so that it covers the tip.
  context.fillStyle = '#1c1c1c';
  context.beginPath();
  context.arc(...light, 6, 0, 7);
  context.fill();
  drawBuoy(context, place([26, 214]), '#d3262f');
  drawBuoy(context, place([52, 226]), '#159447');
  drawBuoy(context, place([-18, 170]), '#f2c318');
}

export function drawAirspace(context, place) {
  const [x, y] = place(places.town);
  // Each ring sets its own dashes, with none by default, so a dashed ring does not pass its
  // pattern on to the next.
  const ring = (radius, ink, width, dash = []) => {
    Object.assign(context, { strokeStyle: ink, lineWidth: width });
    context.setLineDash(dash);
    context.beginPath();
    context.arc(x, y, radius, 0, 7);
    context.stroke();
  };
  // The pale band covers radii from 90 to 102, and the dark line is laid over it at 98.
  ring(96, 'rgb(158 36 110 / 0.35)', 12);
  ring(98, '#9e246e', 3);
  ring(56, '#2459a8', 4, [12, 8]);
  // The last ring leaves its dashes in the context, and they would break up the white stroke
  // below.
  context.setLineDash([]);
  context.fillStyle = '#2459a8';
  context.beginPath();
  context.arc(x, y, 15, 0, 7);
  context.fill();
  Object.assign(context, { strokeStyle: '#ffffff', lineWidth: 5 });
  context.beginPath();
  context.moveTo(x - 9, y + 6);
  context.lineTo(x + 9, y - 6);
  context.stroke();
  Object.assign(context, { fillStyle: '#2459a8', font: '700 40px Inter', textAlign: 'center' });
  // These figures stand at fixed pixels and do not go through `place`, so they stay where they are
  // when the view moves.
  context.fillText('4', 196, 74);
  context.font = '700 24px Inter';
  context.fillText('7', 219, 60);
}

export function drawHealthPost(context, place) {
  const [x, y] = place([126, 128]);
  context.fillStyle = '#ffffff';
  context.beginPath();
  // The square reaches 26 pixels from its middle to each side. The two red bars of 38 by 14 cross
  // in that same middle.
  context.roundRect(x - 26, y - 26, 52, 52, 10);
  context.fill();
  context.fillStyle = '#d3262f';
  context.fillRect(x - 7, y - 19, 14, 38);
  context.fillRect(x - 19, y - 7, 38, 14);
}

export function drawStops(context, place) {
  Object.assign(context, { fillStyle: '#ffffff', strokeStyle: '#2e3440', lineWidth: 4 });
  // The first three are points where ways meet or begin in `ways`, and the fourth lies close to
  // the side road. They are copies, so they have to follow when those ways move.
  for (const stop of [
    [104, 134],
    [140, 168],
    [142, 92],
    [182, 166],
  ]) {
    context.beginPath();
    context.arc(...place(stop), 9, 0, 7);
    context.fill();
    context.stroke();
  }
}

/**
 * Takes colour, text and position first and returns the painter, so that one shape serves any road
 * number.
 */
export const drawRouteShield = (ink, text, at) => (context, place) => {
  const [x, y] = place(at);
  Object.assign(context, { fillStyle: ink, strokeStyle: '#ffffff', lineWidth: 5 });
  context.beginPath();
  context.roundRect(x - 21, y - 19, 42, 38, 9);
  // The outline goes before the fill, which covers its inner half: 2.5 of the 5 pixels remain
  // outside.
  context.stroke();
  context.fill();
  Object.assign(context, { fillStyle: '#ffffff', font: '800 30px Inter', textAlign: 'center', textBaseline: 'middle' });
  context.fillText(text, x, y + 1);
};

/** The red section lines of the printed sheets. */
export function drawSurveyGrid(context) {
  // All lines are one path with one stroke. Stroked one by one, the translucent red would be
  // darker at the crossings.
  Object.assign(context, { strokeStyle: 'rgb(200 50 43 / 0.75)', lineWidth: 2.5 });
  context.beginPath();
  for (const at of [50, 152]) {
    // A rectangle without width is stroked as a line. From -9 it runs 280 pixels, past both edges
    // of the canvas. The lines lie at 50 and 152 across and at 74 and 176 down, 102 apart both
    // ways.
    context.rect(at, -9, 0, 280);
    context.rect(-9, at + 24, 280, 0);
  }
  context.stroke();
}

export function drawCityGlow(context, place) {
  // Positions are in units of the landscape, radii in pixels, so a glow does not grow with a
  // closer view.
  for (const [at, radius] of [
    [places.town, 44],
    [[40, 74], 20],
    [[176, 214], 24],
    [[150, 66], 12],
  ]) {
    const [x, y] = place(at);
    const glow = context.createRadialGradient(x, y, 0, x, y, radius);
    glow.addColorStop(0, 'rgb(255 236 190 / 0.95)');
    glow.addColorStop(0.25, 'rgb(255 190 90 / 0.6)');
    // The outermost colour is fully transparent and also applies beyond the radius, so the corners
    // of the filled square stay invisible.
    glow.addColorStop(1, 'rgb(255 160 60 / 0)');
    context.fillStyle = glow;
    context.fillRect(x - radius, y - radius, 2 * radius, 2 * radius);
  }
}

export function drawStreams(context, place) {
  Object.assign(context, { strokeStyle: '#1f74bd', lineWidth: 4, lineCap: 'round' });
  // Several of these end on a point of another way, such as 210, 138 and 186, 142 on the creek, so
  // that they appear to flow into it.
  const streams = [
    [
      [150, 20],
      [156, 50],
      [176, 76],
    ],
    [
      [226, 100],
      [206, 116],
      [210, 138],
    ],
    [
      [84, 70],
      [104, 92],
      [110, 120],
      [126, 146],
    ],
    [
      [212, 200],
      [200, 176],
      [186, 142],
    ],
    [
      [226, 52],
      [244, 66],
      [262, 70],
    ],
  ];
  for (const [start, ...rest] of streams) {
    context.beginPath();
    context.moveTo(...place(start));
    for (const point of rest) context.lineTo(...place(point));
    context.stroke();
  }
}

/** The painted mark that hikers follow: a white, a red and a white bar. */
export function drawTrailMark(context) {
  context.fillStyle = '#ffffff';
  context.fillRect(24, 24, 60, 54);
  context.fillStyle = '#d92f2f';
  // The red bar covers the middle third of the white plate, 18 of 54 pixels. The plate stands at
  // fixed pixels in the upper left corner.
  context.fillRect(24, 42, 60, 18);
  Object.assign(context, { strokeStyle: '#3b3632', lineWidth: 3 });
  context.strokeRect(24, 24, 60, 54);
}

export function drawPublicLands(context, place) {
  const lands = [
    [
      '#7fb77e',
      [
        [128, -10],
        [270, -10],
        [270, 90],
        [206, 96],
        [196, 64],
        [150, 70],
      ],
    ],
    [
      '#f3d66b',
      [
        [196, 98],
        [270, 92],
        [270, 176],
        [206, 168],
        [178, 132],
      ],
    ],
    [
      '#b79bd0',
      [
        [60, 30],
        [122, 26],
        [132, 86],
        [84, 100],
      ],
    ],
    [
      '#8fc4e8',
      [
        [132, 176],
        [196, 184],
        [200, 262],
        [146, 262],
      ],
    ],
  ];
  for (const [ink, corners] of lands) {
    context.beginPath();
    // On an empty path the first `lineTo` acts as a `moveTo`, so the first corner needs no case of
    // its own.
    for (const corner of corners) context.lineTo(...place(corner));
    context.closePath();
    // `d0` is appended as the alpha, about 0.82, which lets the map shine through. The colours
    // must therefore be six-digit hex. The outline stays opaque.
    Object.assign(context, { fillStyle: `${ink}d0`, strokeStyle: ink, lineWidth: 4, lineJoin: 'round' });
    context.fill();
    context.stroke();
  }
}
