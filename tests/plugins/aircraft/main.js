/** Shows what the county's receiver hears, each second. */
export function activate(quarl) {
  async function update() {
    try {
      const { aircraft } = (await quarl.net.fetch('https://receiver.test/aircraft.json')).json();
      quarl.map.points('aircraft', aircraft);
    } catch (error) {
      quarl.log.warn(error);
    }
    setTimeout(update, 1000);
  }
  update();
}
