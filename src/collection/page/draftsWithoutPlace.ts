import type { Injector } from '../../framework/injectables';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** Offers texts that were typed before the page was closed, and whose place is gone. Without a connection, the next page tries again. */
export async function checkDrafts($injector: Injector) {
  if ($injector.get('TextDrafts').getKeys().length === 0 || !$injector.get('TavrinStore').isOnline()) return;
  const { offerDraftsWithoutPlace } = await import('./lossOfList/offerDraftsWithoutPlace');
  await offerDraftsWithoutPlace($injector);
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
