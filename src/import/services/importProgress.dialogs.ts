/*
 * Shows one toast for a running import and keeps its message in step with the lists that the
 * import creates. Broadcasts about added, changed and removed lists, and the lists already in the
 * live cache, all end in `settle`, which records one outcome for each awaited uuid. Once each
 * awaited list has an outcome, the listeners stop and the toast turns into a final success or
 * error message.
 */
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, Uuid } from '../../shared/records';

lazyModule('tavrin.dialogs').factory(
  'showSpinnerForListImport',
  inject(
    ['$rootScope', '$translate', 'ToastService', 'WorkspacesAndListsLiveCache'],
    ($rootScope, $translate, ToastService, liveCache) =>
      ({ title, uuidsToWaitFor }: { title: string; uuidsToWaitFor: readonly Uuid[] }) => {
        // The set drops repeated uuids, so the total in the message matches the number of outcomes
        // that can arrive.
        const awaited = new Set(uuidsToWaitFor);
        // one result for each list, so that a list that is deleted after its import does not count twice
        const outcomes = new Map<Uuid, 'done' | 'failed'>();
        const count = (wanted: 'done' | 'failed') => [...outcomes.values()].filter((outcome) => outcome === wanted).length;

        function getMessage() {
          const progress = labelled($translate.instant('IMPORTED'), `${count('done')} / ${awaited.size}`);
          // With three awaited lists, two done and one failed, the message has "2 / 3" followed by
          // the failed count in brackets.
          return count('failed') ? `${progress} (${$translate.instant('LIST_IMPORT.FAILED_COUNT', { count: count('failed') })})` : progress;
        }

        const toast = ToastService.create({ title, message: getMessage(), showSpinner: true, onClick: false });

        function settle({ uuid }: List, outcome: 'done' | 'failed') {
          // The broadcasts also report lists of other origin, and the same list several times. The
          // first outcome stays.
          if (!awaited.has(uuid) || outcomes.has(uuid)) return;
          outcomes.set(uuid, outcome);
          toast.update({ message: getMessage() });
          if (outcomes.size < awaited.size) return;
          for (const stop of listeners) stop();
          toast.update({
            type: count('failed') ? 'error' : 'success',
            showSpinner: false,
            showOkayButton: true,
            onClick: () => toast.dismiss(),
          });
        }

        function onList(list: List) {
          // Deletion is tested first, so a list deleted while it was being built counts as failed.
          // A list that is still building gets no outcome yet.
          if (list.deprecated_at) settle(list, 'failed');
          else if (!list.isBuilding) settle(list, 'done');
        }

        // These must exist before the cache is read below, because the last outcome can come from
        // there and `settle` then stops them all.
        const listeners = [
          $rootScope.$on('tavrin-list-added', (_event, { list }) => onList(list)),
          $rootScope.$on('tavrin-list-changed', (_event, { list }) => onList(list)),
          $rootScope.$on('tavrin-list-removed', (_event, { list }) => settle(list, 'failed')),
        ];
        // a push can arrive before the response to the import request
        for (const list of liveCache.lists$.getValue()) onList(list);
      },
  ),
);
