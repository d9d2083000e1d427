/** The weather of the moment, and the wind on the map. */
export { refreshWeather, startWeatherBox as start } from './weather-box';
export { setWindOpacity, toggleWindPlot } from './wind-plot';
