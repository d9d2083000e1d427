/*
 * Checks both ways between members and the text of a file: `rosterToCsv` writes, and
 * `readRosterFile` reads CSV or JSON by the ending of the file name, in upper or lower case. The
 * two formats differ for a member without a name, who becomes Unknown in CSV and is dropped in
 * JSON.
 */
import { expect, test } from 'vitest';
import type { MemberFields } from './roster';
import { readRosterFile, rosterToCsv } from './roster-files';

const anna: MemberFields = {
  name: 'Anna "Ann" Lee',
  email: 'anna@example.org',
  phone: '555-1234',
  address: '1 High St, Ouray',
  bloodType: 'AB-',
  role: 'Medic',
  emergencyContact: 'Bo, 555-4321',
  allergies: 'bee stings, latex',
  specializations: 'Swiftwater, Rope',
  notes: 'calls from\n"base" only',
};
/**
 * Notes is the last column, so this row ends in an empty field that must still come back as an
 * empty text.
 */
const ben = { ...anna, name: 'Ben', email: '', notes: '', role: 'Member' };

test('what is exported as CSV comes back as it was', () => {
  const text = rosterToCsv([anna, ben]);
  expect(text).toMatch(
    /^"Name","Email","Phone","Address","BloodType","Role","EmergencyContact","Allergies","Specializations","Notes"\n/,
  );
  expect(readRosterFile('TEAM.CSV', text)).toEqual([anna, ben]);
});

test('an empty column keeps its place, and who has no name is Unknown', () => {
  expect(readRosterFile('team.csv', 'Name,Email,Phone\nAnna,,555-1234\n,x@example.org')).toMatchObject([
    { name: 'Anna', email: '', phone: '555-1234', role: 'Member' },
    { name: 'Unknown', email: 'x@example.org' },
  ]);
});

test('an entry of a JSON file keeps what it has, as texts, and is left out without a name', () => {
  // The blank name counts as none. The phone number becomes text and the allergies are joined with
  // a comma, while `id` stays a number and the unknown `radio` is kept.
  const text = `[null, 5, [], {"email": "x"}, {"name": " "},
    {"id": 7, "name": "Cleo", "phone": 5551234, "allergies": ["latex", "nuts"], "role": "Chaplain", "radio": "VHF 3"}]`;
  expect(readRosterFile('team.JSON', text)).toMatchObject([
    { id: 7, name: 'Cleo', phone: '5551234', allergies: 'latex, nuts', role: 'Chaplain', radio: 'VHF 3', notes: '' },
  ]);
});

test.each([
  ['team.txt', 'Name\nAnna'],
  ['team.json', '{"name": "Anna"}'],
  ['team.csv', 'Anna;2'],
])('%s with %j is refused', (name, text) => {
  expect(() => readRosterFile(name, text)).toThrow('Invalid format');
});

test('a quote that is never closed fails the whole file', () => {
  expect(() => readRosterFile('team.csv', 'Name,Notes\nAnna,"red\nBen,')).toThrow('unterminated');
});
