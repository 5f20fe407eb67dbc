import './framework/styleSheets';
import { angular } from './framework/angular';
import './framework/promises';
import './framework/templates';
import { applyBlocks } from './framework/runBlocks';
import { expectSecondPart } from './framework/secondPart';
import { type Pending, registerPending } from './framework/standIns';
import { installGlobals } from './shared/installGlobals';

import.meta.glob('./*/index.ts', { eager: true });

const pending = import.meta.glob(['./*/pending.ts', '!./sdk/pending.ts'], { eager: true, import: 'default' }) as Record<string, Pending>;
for (const rows of Object.values(pending)) registerPending(rows);

installGlobals(window);
applyBlocks();
expectSecondPart(() => import('./secondPart'));

angular.bootstrap(document.documentElement, ['kelbro'], { strictDi: true });
