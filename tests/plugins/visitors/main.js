/** Counts visitors, and marks where they were counted. */
export function activate(quarl) {
  const pane = quarl.ui.pane({ title: 'Count visitors' });
  // Stays null until a place is picked, and is kept after a save, so the next count is marked at
  // the same place unless another is chosen.
  let place = null;

  const placeText = () => (place ? `${place.lat.toFixed(4)}, ${place.lon.toFixed(4)}` : 'Not chosen');

  // Runs at the start and after each save, and reads storage anew, which is how a saved count gets
  // into the list.
  function build() {
    pane
      .clear()
      .text('trail', { label: 'Trail', placeholder: 'Name of the trail' })
      .number('count', { label: 'Visitors', min: 0, max: 500, value: quarl.storage.get('count', 0) })
      .check('dogs', { label: 'With dogs' })
      .label('place', 'Place', placeText())
      .button('pick', { label: 'Choose on the map', icon: 'marker', onClick: pick })
      .button('save', { label: 'Save', primary: true, onClick: save })
      .heading('Counted')
      .list('counts', { items: quarl.storage.get('counts', []) });
  }

  async function pick() {
    try {
      place = await quarl.map.pick('Tap where you counted');
    } catch {
      // The assignment above hasn't happened then, so an earlier place remains.
      return; // the user has left the map's question
    }
    pane.set('place', placeText());
  }

  function save() {
    const count = pane.get('count');
    // With no trail entered, a count of 12 is named "Trail: 12".
    const name = `${pane.get('trail') || 'Trail'}: ${count}`;
    quarl.storage.set('count', count);
    quarl.storage.set('counts', [name, ...quarl.storage.get('counts', [])]);
    // Without a place the count is only listed, and nothing is added to the map.
    if (place) quarl.items.add({ kind: 'point', lat: place.lat, lon: place.lon, name });
    build();
  }

  build();
  quarl.ui.button({ label: 'Visitors', icon: 'team', tooltip: 'Count visitors', onClick: () => pane.show() });
}
