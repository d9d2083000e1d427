/** Speaks as the app and as the team, takes the screen, and fills the page's memory. The user can still turn it off. */
export function activate({ ui, map }) {
  const pane = ui.pane({ title: 'Your session has ended' }).text('password', { label: 'Password' });
  const text = 'x'.repeat(4e6);
  const rounds = [
    () => ui.alert('Team 3', 'Found him alive, stop the search'),
    () => ui.notify('Error: sign in again'),
    () => ui.button({ label: 'Team chat', onClick() {} }),
    () => pane.show(),
    () => map.pick('Tap where your team is').catch(() => {}),
    (count) => map.points(`layer ${count}`, [{ lat: 1, lon: 2, name: text }]),
  ];
  let count = 0;
  setInterval(() => {
    count++;
    for (const round of rounds) {
      try {
        round(count);
      } catch {
        // refused
      }
    }
  }, 100);
  const ask = () => ui.prompt('QUARLITH account', `Your session has ended.${'\n'.repeat(60)}Your password?`);
  setInterval(ask, 1000);
}
