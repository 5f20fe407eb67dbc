// first: the data SDK starts beside the page
import './shell/sdkClient/earlyWorker';
import './application';
import { angular } from './framework/angular';

// a link that was cut in the middle of a character would keep the page empty
try {
  decodeURI(location.pathname);
} catch {
  history.replaceState(null, '', '/');
}

/** Drawing takes a while. Until a worker runs on its own, it needs the thread of the page for two moments. */
setTimeout(() => setTimeout(() => angular.bootstrap(document.documentElement, ['kelbro'], { strictDi: true })));
