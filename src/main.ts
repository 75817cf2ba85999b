import './styles/tokens.css'
import './styles/base.css'
import { startApp } from './app'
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

prepareHost(settings).then(startApp).catch(showStartFailure)
