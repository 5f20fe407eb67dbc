import type { Injector } from '../../framework/injectables';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** A check waits until all changes are sent, and the user may open many lists meanwhile. */
let isChecking = false;

/** Offers texts that were typed before the page was closed, and whose place is gone. Without a connection, the next page tries again. */
export async function checkDrafts($injector: Injector) {
  if (isChecking || $injector.get('TextDrafts').getKeys().length === 0 || !$injector.get('TavrinStore').isOnline()) return;
  isChecking = true;
  try {
    const { offerDraftsWithoutPlace } = await import('./lossOfList/offerDraftsWithoutPlace');
    await offerDraftsWithoutPlace($injector);
  } finally {
    isChecking = false;
  }
}

runBlock(
  'tavrin.ui',
  'draftsWithoutPlace',
  inject(['$injector', 'AuthenticationService'], ($injector, { isRegistered$ }) => {
    isRegistered$.stream((isRegistered) => {
      if (isRegistered) checkDrafts($injector).catch(console.info);
    });
  }),
);
