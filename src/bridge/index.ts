import { createApi } from './api';
import { connectSocket } from './socket-transport';

/** Put around this script by the main process, out of the reach of the page's own scripts. */
declare const QOR_TICKET: string;

// The script runs in every frame; only the program's own page gets the bridge.
if (window === window.top) {
  const api = createApi(connectSocket(`ws://${location.host}/calls`, QOR_TICKET));
  Object.defineProperty(window, 'qor', { value: api, enumerable: true });
}
