import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { AppType } from '../../shared/records';
import { firstScreenUtils } from '../../shared/utils/firstScreenUtils';
import { isQuotaExceededError } from '../../shared/utils/isQuotaExceededError';
import type { Utils } from '../contracts';
import generalMembers from './generalMembers';
import scrollingMembers from './scrollingMembers';

/** Adds the current edition as the default for `appType`. */
export const withEdition =
  <Parameters extends { appType?: AppType }, Result>(appType: AppType, member: (parameters: never) => Result) =>
  (parameters: Parameters) => {
    // callers read it from their own object afterwards
    parameters.appType ??= appType;
    return member(parameters as never);
  };

/**
 * The factories for the members of `utils`: first the page's own, then those of the shared libraries. A later member replaces an
 * earlier one with the same name. Members request services only when they are called, because many services depend on `utils`.
 */
export const membersOfUtils: angular.Injectable<(...values: never[]) => object>[] = [
  generalMembers,
  scrollingMembers,
  inject(['$injector', 'globals'], ($injector, { appType }) => ({
    ...firstScreenUtils,
    isQuotaExceededError,
    getListEntryNameForList(parameters: object) {
      const { instant } = $injector.get('$translate');
      return firstScreenUtils.getListEntryNameForList({
        defaultName: instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR'),
        defaultNamePlural: instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL'),
        ...parameters,
      });
    },
    isTaskList: withEdition(appType, firstScreenUtils.isTaskList),
    getUserSettingsForAppWithDefaults: withEdition(appType, firstScreenUtils.getUserSettingsForAppWithDefaults),
  })),
];

/** Adds members that were registered after `utils` was created. */
export let completeUtils = () => {};

module('kelbro.utils').factory(
  'utils',
  inject(['$injector'], ($injector) => {
    const utils = {};
    let added = 0;
    completeUtils = () => {
      for (const make of membersOfUtils.slice(added)) Object.assign(utils, $injector.invoke(make));
      added = membersOfUtils.length;
    };
    completeUtils();
    return utils as Utils;
  }),
);
