// Registers everything that the first screen needs. `main.ts` and the page tests' harness start it.
import { type EarlyServices, registerEarlyServices } from './framework/earlyServices';
import './framework/promises';
import { applyBlocks, assertAllBlocksExist } from './framework/runBlocks';
import { expectSecondPart } from './framework/secondPart';
import { TavrinControlsShared } from './shared/constants';
import { TavrinErrorCodes } from './shared/errorCodes';
import { tavrinSDKConstants } from './shared/sdkConstants';

// by glob, since globs are evaluated before plain imports
import.meta.glob('./framework/styleSheets.ts', { eager: true });
import.meta.glob('./*/index.ts', { eager: true });

const early = import.meta.glob<EarlyServices>('./*/early.ts', { eager: true, import: 'default' });
for (const rows of Object.values(early)) registerEarlyServices(rows);

// the others come with the second part
Object.assign(window, { TavrinErrorCodes, TavrinControlsShared, tavrinSDKConstants });
applyBlocks();
expectSecondPart(() =>
  import('./secondPart').then(() => {
    assertAllBlocksExist();
    applyBlocks(['run']);
  }),
);
