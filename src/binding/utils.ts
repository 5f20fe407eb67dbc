import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { AppType } from '../shared/records';
import { TavrinSharedUtils } from '../shared/utils';
import { TavrinSharedWorkerUtils } from '../shared/workerUtils';
import type { Utils } from './contracts';

/** Each file there exports, as its default, an annotated function that makes some of the page's members. */
const parts = import.meta.glob(['./functions/*.ts', '!./functions/*.test.ts'], { eager: true, import: 'default' }) as Record<
  string,
  angular.Injectable<() => object>
>;

/**
 * The page's members, then those of the two shared libraries, then what knows the running edition: a later one wins. Services that
 * members need are asked for when a member runs, since many of them are made with `utils`.
 */
module('kelbro.utils').factory(
  'utils',
  inject(['$injector', 'globals'], ($injector, { appType }) => {
    const withEdition =
      <Parameters extends { appType?: AppType }, Result>(member: (parameters: any) => Result) =>
      (parameters: Parameters) => {
        // callers read it from their own record afterwards
        parameters.appType ??= appType;
        return member(parameters);
      };

    const utils = {};
    for (const part of Object.values(parts)) Object.assign(utils, $injector.invoke(part as any));
    return Object.assign(utils, TavrinSharedUtils, TavrinSharedWorkerUtils, {
      getListEntryNameForList(parameters: object) {
        const { instant } = $injector.get('$translate');
        return TavrinSharedUtils.getListEntryNameForList({
          defaultName: instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR'),
          defaultNamePlural: instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL'),
          ...parameters,
        });
      },
      isTaskList: withEdition(TavrinSharedUtils.isTaskList),
      getTaskData: withEdition(TavrinSharedUtils.getTaskData),
      getUserSettingsForAppWithDefaults: withEdition(TavrinSharedUtils.getUserSettingsForAppWithDefaults),
    }) as unknown as Utils;
  }),
);
