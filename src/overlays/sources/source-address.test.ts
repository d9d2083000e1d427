import { expect, test } from 'vitest';
import { completeAddress, isTileTemplate, serviceAddress, tileTemplate } from './source-address';

test.each([
  ['https://a.example/wms?SERVICE=WMS&Request=GetMap&LAYERS=a&crs={proj}&bbox={bbox}', 'https://a.example/wms'],
  ['https://a.example/cgi?map=/b.map&layers=a', 'https://a.example/cgi?map=%2Fb.map'],
  ['no address', 'no address'],
])('the service of %s', (address, service) => {
  expect(serviceAddress(address)).toBe(service);
});

test.each([
  ['https://{switch:a,b,c}.example/{zoom}/{x}/{y}.png', 'https://a.example/{z}/{x}/{y}.png', true],
  ['https://a.example/{z}/{x}/{-y}', 'https://a.example/{z}/{x}/{-y}', true],
  ['https://a.example/wms', 'https://a.example/wms', false],
])('the template %s', (published, template, isUsable) => {
  expect(tileTemplate(published)).toBe(template);
  expect(isTileTemplate(template)).toBe(isUsable);
});

test('an address without a scheme is taken as a secure one', () => {
  expect(completeAddress('a.example/wms')).toBe('https://a.example/wms');
  expect(completeAddress('http://a.example')).toBe('http://a.example');
});
