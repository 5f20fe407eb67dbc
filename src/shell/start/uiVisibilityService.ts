/*
 * Holds the names of the hidden parts as they were last set, tells subscribers when they are
 * replaced, and derives from them which of the known parts are visible.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { UiElementName, UiVisibilityService } from '../contracts';

const elements: Readonly<Record<UiElementName, UiElementName>> = {
  filters: 'filters',
  views: 'views',
  listUsers: 'listUsers',
  listActivities: 'listActivities',
  listName: 'listName',
  workspaceLists: 'workspaceLists',
  signIn: 'signIn',
};

/** Knows which parts of a published list are hidden by the page that embeds it. */
module('kelbro').factory(
  'UiVisibilityService',
  inject([], (): UiVisibilityService => {
    const { onChange, triggerChange } = ChangeCallbackMixin();
    let hidden: readonly string[] = [];

    return {
      getUiElements: () => elements,
      // Goes through the known names, so an unknown one gets no entry: `['views', 'x']` gives
      // false for `views` and true for the others.
      getUiVisibilityMap: () =>
        Object.fromEntries(Object.keys(elements).map((name) => [name, !hidden.includes(name)])) as Record<UiElementName, boolean>,
      // Replaces the former names instead of adding to them, so an empty array shows all parts
      // again.
      setHiddenUiElements(names) {
        hidden = names;
        triggerChange();
      },
      getHiddenUiElements: () => hidden,
      onChange,
    };
  }),
);
