import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** Cards leave room for the star that appears on hover, which guests and some users of the general edition do not have. */
runBlock(
  'kelbro',
  'roomForStars',
  inject(['appConfig', 'AuthenticationService'], (appConfig, { currentUser$, userSettings$ }) => {
    const update = () =>
      document.body.classList.toggle(
        'tavrin-has-stars',
        Boolean(currentUser$.getValue() && appConfig.getComponent('tavrin-user-tags-control')),
      );
    userSettings$.stream(update);
    currentUser$.onChange(update);
  }),
);
