import { ObservableValue } from '../binding/observableValue';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

// one observable each for the whole page, which the views, their headers and their filters share
module('tavrin.addons.user')
  .factory(
    'tavrinUserTagsFilterByTagId$',
    inject([], () => ObservableValue<number | null>()),
  )
  .factory(
    'tavrinAssignedToUserId$',
    inject([], () => ObservableValue<number | null>()),
  );
