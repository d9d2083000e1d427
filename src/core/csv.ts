/** Tables as comma-separated text, as spreadsheets write and read it. */
import Papa from 'papaparse';

/** Where decimals have a comma, spreadsheets separate with semicolons. */
const findDelimiter = (text: string): string => (/^\s*[^,\n]*;/.test(text) ? ';' : ',');

/** The records without the blank ones. Fails on a quote that is never closed: it would swallow the rest of the file. */
export function parseCsv(text: string): string[][] {
  const { data, errors } = Papa.parse<string[]>(text, { delimiter: findDelimiter(text), skipEmptyLines: 'greedy' });
  const broken = errors.find(({ type }) => type === 'Quotes');
  if (broken) throw new Error(broken.message);
  return data;
}

type Quotes = boolean | boolean[];

/** Every field stands in quotes, or those of some columns, so that its commas and line breaks are its own. */
export const writeCsv = (rows: readonly (readonly (string | number)[])[], quotes: Quotes = true): string =>
  Papa.unparse(rows as (string | number)[][], { quotes, newline: '\n' });
