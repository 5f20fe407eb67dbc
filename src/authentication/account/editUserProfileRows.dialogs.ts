/*
 * Shows the editable rows for a user's names and saves a changed field through the updateUser
 * binding. A row copies its stored value into value$, the text being edited, and derives error$
 * from that text. commit checks the text, shows the normalized value at once and then waits for
 * the save. While a row is saving, updates from the user record do not touch its text; if a save
 * fails, the rows are reset.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { User } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { findNameMistake, type NameField, normalizeName } from './nameRules';

type Names = Pick<User, NameField>;
interface Bindings {
  user$: ReadOnlyObservableValue<Names | null>;
  canEditFullname$?: ReadOnlyObservableValue<boolean>;
  canEditUsername$?: ReadOnlyObservableValue<boolean>;
  canEditInitials$?: ReadOnlyObservableValue<boolean>;
  updateUser(locals: { updates: Partial<Names> }): unknown;
}

lazyModule('tavrin.dialogs').component('tavrinEditUserProfileRows', {
  templateUrl: '/templates/authentication/profile/edit-user-profile-rows',
  controller: inject(
    ['$attrs', '$scope', '$translate', 'tavgularComponentBindings'],
    ($attrs, $scope, $translate, tavgularComponentBindings) => {
      const { user$, updateUser, ...rights } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        user$: '$',
        canEditFullname$: '?$',
        canEditUsername$: '?$',
        canEditInitials$: '?$',
        updateUser: '&',
      });

      // A missing right means that the field can be edited, since the binding is optional.
      function makeRow(field: NameField, labelId: TextId, canEdit$: ReadOnlyObservableValue<boolean> = ObservableValue(true)) {
        // follow only this field, because changes to other properties of the user must not overwrite what is being typed
        const stored$ = computed($scope, [user$], (user) => user?.[field] ?? '');
        const value$ = ObservableValue('');
        /** The value being saved. The SDK publishes it a moment later, when the user may already have typed something else. */
        let saved: string | undefined;
        // A counter and not a flag, because a second commit may start before the first ends: after
        // 2 falls to 1, saved must still hold the newer value.
        let runningSaves = 0;
        const reset = () => value$.setValue(saved ?? stored$.getValue());
        onScopeEnd(
          $scope,
          stored$.stream(() => runningSaves === 0 && reset()),
        );
        const error$ = computed($scope, [value$], (typed) => {
          const mistake = findNameMistake(field, typed);
          return mistake && $translate.instant(...mistake);
        });
        async function commit() {
          const value = normalizeName(field, value$.getValue());
          // Invalid or unchanged text is not sent; the row returns to the value being saved, or
          // else to the stored one.
          if (error$.getValue() || value === (saved ?? stored$.getValue())) return reset();
          saved = value;
          runningSaves++;
          reset();
          try {
            await updateUser({ updates: { [field]: value } });
          } catch {
            // Must be cleared before the reset below, or this row would show the rejected value
            // again.
            saved = undefined;
            // the failure has already been reported
            for (const row of rows) row.reset();
          }
          runningSaves--;
          // From here on the stored value counts again, and its updates can reset the row.
          if (runningSaves === 0) saved = undefined;
        }
        return { label: $translate.instant(labelId), canEdit$, value$, error$, reset, commit };
      }

      const rows = [
        makeRow('fullname', 'PROFILE.SETTINGS.FULL_NAME', rights.canEditFullname$),
        makeRow('username', 'PROFILE.SETTINGS.USERNAME', rights.canEditUsername$),
        makeRow('initials', 'PROFILE.SETTINGS.INITIALS', rights.canEditInitials$),
      ];
      expose($scope, { rows });
    },
  ),
});
