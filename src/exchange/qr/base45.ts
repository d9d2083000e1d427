/** Bytes as text in the characters that a QR code holds best (RFC 9285). */
import { translateText } from '../../core/i18n/translation';

/**
 * A character's place is its value in both directions, so the order must not change.
 */
const alphabet = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ $%*+-./:';

export function base45Encode(bytes: Uint8Array): string {
  const groups: string[] = [];
  for (let index = 0; index < bytes.length; index += 2) {
    const isPair = index + 1 < bytes.length;
    const value = isPair ? bytes[index] * 256 + bytes[index + 1] : bytes[index];
    // The lowest digit comes first. "He" is 72 × 256 + 101 = 18533, which gives 38, 6 and 9, or
    // "%69". A lone last byte needs two characters: "!" is 33 and gives "X0".
    const digits = alphabet[value % 45] + alphabet[Math.floor(value / 45) % 45];
    groups.push(isPair ? digits + alphabet[Math.floor(value / 2025)] : digits);
  }
  return groups.join('');
}

export function decodeBase45(text: string): Uint8Array<ArrayBuffer> {
  const bytes: number[] = [];
  for (let index = 0; index < text.length; index += 3) {
    const digits = [...text.slice(index, index + 3)].map((character) => alphabet.indexOf(character));
    if (digits.includes(-1)) throw new Error(translateText('QR payload contains a character outside base45'));
    if (digits.length === 1) throw new Error(translateText('QR payload has a trailing partial base45 group'));
    const value = digits.reduceRight((sum, digit) => sum * 45 + digit, 0);
    // Three characters can reach 91124 and two can reach 2024, more than two bytes or one byte can
    // hold. Without this check the surplus bits would be dropped silently.
    if (value > (digits.length === 3 ? 65_535 : 255)) throw new Error(translateText('QR payload is not valid base45'));
    if (digits.length === 3) bytes.push(value >> 8);
    bytes.push(value & 255);
  }
  return new Uint8Array(bytes);
}
