/** Where the people are that both pages show: all over the part of the map that the camera visits. */
export const countOfPeople = 300;

export const placeOf = (person: number, round = 0) => ({
  lat: 38 + ((person * 0.754877 * 18) % 18) + round / 500,
  lng: -8 + ((person * 0.569841 * 34) % 34) + round / 500,
});
