/*
 * Shows whether the bound list is muted for the current user and lets the user switch that. The
 * state is derived from the list binding and the user settings, and the toggle writes back to
 * those settings, so the shown value changes once they do.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';

lazyModule('tavrin.dialogs').component('tavrinMuteListNotificationsSection', {
  templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-mute-list-notifications-section',
  controller: inject(
    ['$attrs', '$scope', 'AuthenticationService', 'tavgularComponentBindings'],
    ($attrs, $scope, { userSettings$, updateUserSettings }, tavgularComponentBindings) => {
      const { list$ } = tavgularComponentBindings<{ list$: ReadOnlyObservableValue<List | undefined> }>($scope, $attrs, { list$: '<' });
      const isMuted$ = computed($scope, [list$, userSettings$], (list, { notificationSettingsPerList }) =>
        Boolean(list && notificationSettingsPerList?.[list.id]?.muted_at),
      );
      expose($scope, {
        isMuted$,
        toggleIsMuted() {
          const list = list$.getValue();
          if (!list) return;
          const perList = userSettings$.getValue().notificationSettingsPerList;
          // A list is muted while its muted_at is set, so null unmutes it. Spreading the old
          // values keeps the list's other settings and, one line below, those of the other lists;
          // spreading undefined adds nothing.
          const ofList = { ...perList?.[list.id], muted_at: isMuted$.getValue() ? null : new Date().toISOString() };
          const settings = { notificationSettingsPerList: { ...perList, [list.id]: ofList } };
          // the store reports failures
          updateUserSettings(settings, { addToUndoStack: true }).catch(() => {});
        },
      });
    },
  ),
});
