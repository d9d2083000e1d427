/** Writes PDF files whose pages are one JPEG picture each. */

export type PdfPage = {
  jpeg: Uint8Array<ArrayBuffer>;
  /** The paper in points, 72 for an inch. */
  wPt: number;
  hPt: number;
  /** The picture in pixels. */
  pxW: number;
  pxH: number;
};

/**
 * Objects 1 and 2 are the catalog and the page list; each page then adds three: itself, its
 * drawing commands and its picture. The first page is objects 3, 4 and 5, the second 6, 7 and 8.
 * The numbers are written as references before the objects exist, so the order of the writes below
 * must match them.
 */
export function buildImagesPdf(pages: readonly PdfPage[]): Blob {
  const parts: BlobPart[] = [];
  const offsets: number[] = [];
  let length = 0;
  const write = (...written: (string | Uint8Array<ArrayBuffer>)[]): void => {
    for (const part of written) length += part.length; // all text is ASCII
    parts.push(...written);
  };
  const writeObject = (...content: (string | Uint8Array<ArrayBuffer>)[]): void => {
    // Noted before anything is written, so that it points at the object's number; the count after
    // the push is that number.
    offsets.push(length);
    write(`${offsets.length} 0 obj\n`, ...content, '\nendobj\n');
  };
  const writeStream = (entries: string, data: string | Uint8Array<ArrayBuffer>): void =>
    writeObject(`<< ${entries}/Length ${data.length} >>\nstream\n`, data, '\nendstream');

  write('%PDF-1.4\n');
  writeObject('<< /Type /Catalog /Pages 2 0 R >>');
  const pageNumbers = pages.map((_, index) => 3 + 3 * index);
  writeObject(
    `<< /Type /Pages /Count ${pages.length} /Kids [${pageNumbers.map((number) => `${number} 0 R`).join(' ')}] >>`,
  );
  for (const [index, { jpeg, wPt, hPt, pxW, pxH }] of pages.entries()) {
    const [width, height] = [wPt, hPt].map((size) => Number(size.toFixed(3)));
    const number = pageNumbers[index];
    writeObject(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Contents ${number + 1} 0 R`,
      ` /Resources << /XObject << /Sheet ${number + 2} 0 R >> >> >>`,
    );
    // A picture fills a square of one by one unit, which `cm` stretches to the whole paper.
    writeStream('', `q ${width} 0 0 ${height} 0 0 cm /Sheet Do Q`);
    writeStream(
      `/Type /XObject /Subtype /Image /Width ${pxW} /Height ${pxH} /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode `,
      jpeg,
    );
  }
  const start = length;
  // Readers find entries by counting: each must take exactly 20 bytes, with the space before the
  // line break.
  const entries = offsets.map((offset) => `${String(offset).padStart(10, '0')} 00000 n \n`);
  write(`xref\n0 ${offsets.length + 1}\n0000000000 65535 f \n`, ...entries);
  write(`trailer\n<< /Size ${offsets.length + 1} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`);
  return new Blob(parts, { type: 'application/pdf' });
}
