/** Gives the measurements a way to the app's own functions. */
import './camera-path';
import './items-page';
import './paper-page';
import './people-page';
import './plugins-page';
import './points-page';
import './sync-page';
import './terrain-page';
