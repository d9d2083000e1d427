/** The port at which the journeys have the app. */
export const port = Number(process.env.TEST_PORT ?? 4812);

/** What the browser of a user keeps who left the map at this zoom. A new user is first asked where to begin. */
export function knownMap(zoom: number) {
  const value = JSON.stringify({ mapCenter: { lat: 39.8283, lng: -98.5795 }, mapZoom: zoom });
  const localStorage = [{ name: 'quarlith_settings_mirror', value }];
  return { cookies: [], origins: [{ origin: `http://localhost:${port}`, localStorage }] };
}

/** Where journeys are about the map that the app has without a network. */
export const wholeCountry = knownMap(4);
