import './styles/tokens.css'
import './styles/base.css'
import { workAhead } from './ahead'
import { buildEnv } from './config/buildEnv'
import { prepareHost, showStartFailure, type HostSettings } from './host/start'

/** Written into the document by the machine that serves the app in development; a release has none. */
const given = document.getElementById('host-settings')?.textContent

const settings: HostSettings = given
  ? JSON.parse(given)
  : {
      mapPicker: {
        amapScriptUrl: buildEnv.mapScriptUrl,
        placeSearchUrl: buildEnv.placeSearchUrl,
        reverseGeocodeUrl: buildEnv.reverseGeocodeUrl,
      },
    }

// The app reads phone and storage while it loads, so the host comes first.
prepareHost(settings)
  .then(workAhead)
  .then(() => import('./app'))
  .catch(showStartFailure)
