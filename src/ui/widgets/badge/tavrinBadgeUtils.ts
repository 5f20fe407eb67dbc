import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { module } from '../../../framework/modules';

/** Vertical space that the wrapper adds around a card, in pixels. */
const spacing = 4;

const block = () => jQuery(document.createElement('div')) as JQLite;
const makeWrapper = (card: JQLite) => block().css('padding', '2px 1px 2px 0').append(card);

/** Calculates the height of entry cards, so that long lists can reserve the space before a card is rendered. */
module('tavrin.ui')
  .factory(
    'TavrinBadgeUtils',
    inject(['tavrinIsOnMobile'], (tavrinIsOnMobile) => {
      const minHeight = tavrinIsOnMobile ? 46 : 34;
      return {
        getMinHeightForBadge: () => minHeight,
        getMinHeightForWrapper: () => minHeight + spacing,
        getWrapper: ({ badgeElement }) => makeWrapper(badgeElement),
        getPlaceholder: ({ rowHeight }) =>
          makeWrapper(
            block()
              .addClass('tavrin-badge')
              .css('height', rowHeight - spacing),
          ),
      };
    }),
  )
  .constant('TavrinBadgeEditShadowInterface', {
    tags: { shadow: 'tavrin-badge-edit-shadow' },
    classes: {
      controlsPlaceholder: 'tavrin-badge-edit-shadow__additional-controls',
      controlsList: 'tavrin-badge-edit-shadow__controls-list',
      control: 'tavrin-badge-edit-shadow__control',
      badgeContainer: 'tavrin-badge-edit-shadow__badge-container',
    },
    events: { namespace: 'tavrin-badge-edit-shadow' },
  });
