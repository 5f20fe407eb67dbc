import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** Offers texts that were typed before the page was closed, and whose place is gone. Without a connection, the next page tries again. */
runBlock(
  'tavrin.ui',
  'draftsWithoutPlace',
  inject(['$injector', 'AuthenticationService'], ($injector, { isRegistered$ }) => {
    isRegistered$.stream((isRegistered) => {
      if (!isRegistered || $injector.get('TextDrafts').getKeys().length === 0 || !$injector.get('TavrinStore').isOnline()) return;
      import('./lossOfList/offerDraftsWithoutPlace')
        .then(({ offerDraftsWithoutPlace }) => offerDraftsWithoutPlace($injector))
        .catch(console.info);
    });
  }),
);
