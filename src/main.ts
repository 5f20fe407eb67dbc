// first: the data SDK starts beside the page
import './shell/sdkClient/earlyWorker';
import './application';
import { angular } from './framework/angular';
import { beginHandover, getHandoverUrl } from './shell/authentication/sessionHandover';

// a link that was cut in the middle of a character would keep the page empty
try {
  decodeURI(location.pathname);
} catch {
  history.replaceState(null, '', '/');
}

/** Drawing takes a while. Until a worker runs on its own, it needs the thread of the page for two moments. */
const start = () => setTimeout(() => setTimeout(() => angular.bootstrap(document.documentElement, ['kelbro'], { strictDi: true })));

const handoverUrl = getHandoverUrl({ href: location.href, referrer: document.referrer, isInFrame: window.self !== window.top });
// without the server the page starts with the sign-in that it has
if (handoverUrl) fetch('/alive').then(() => beginHandover(handoverUrl), start);
else start();
