import { angular } from './framework/angular';
import { type EarlyServices, registerEarlyServices } from './framework/earlyServices';
import './framework/promises';
import { applyBlocks } from './framework/runBlocks';
import { expectSecondPart } from './framework/secondPart';
import { type Pending, registerPending } from './framework/standIns';
import { TavrinControlsShared } from './shared/constants';
import { TavrinErrorCodes } from './shared/errorCodes';
import { tavrinSDKConstants } from './shared/sdkConstants';

// first, by glob since globs are evaluated before plain imports: the data SDK starts beside the page
import.meta.glob('./shell/sdkClient/earlyWorker.ts', { eager: true });
import.meta.glob('./framework/styleSheets.ts', { eager: true });
// an area with `start.ts` has more beside it
import.meta.glob(['./*/index.ts', './*/start.ts', '!./{binding,ui}/index.ts'], { eager: true });

const pending = import.meta.glob(['./*/pending.ts', '!./sdk/pending.ts'], { eager: true, import: 'default' }) as Record<string, Pending>;
for (const rows of Object.values(pending)) registerPending(rows);
const early = import.meta.glob<EarlyServices>('./*/early.ts', { eager: true, import: 'default' });
for (const rows of Object.values(early)) registerEarlyServices(rows);

// the others come with the second part
Object.assign(window, { TavrinErrorCodes, TavrinControlsShared, tavrinSDKConstants });
applyBlocks();
expectSecondPart(() => import('./secondPart'));

// a link that was cut in the middle of a character would keep the page empty
try {
  decodeURI(location.pathname);
} catch {
  history.replaceState(null, '', '/');
}

/** Drawing takes a while. Until a worker runs on its own, it needs the thread of the page for two moments. */
setTimeout(() => setTimeout(() => angular.bootstrap(document.documentElement, ['kelbro'], { strictDi: true })));
