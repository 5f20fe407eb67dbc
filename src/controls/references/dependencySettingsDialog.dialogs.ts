/*
 * Builds a dialog that changes or removes one dependency between two entries. The settings are
 * kept in the source entry as `tags`, a record with the target's `uuid` as key. The stored tag is
 * split once into observables for the form: type, direction, amount, unit and note. On submit they
 * are joined again and merged into the tags as they are at that moment, whereas deletion takes the
 * target out of the references.
 */
import { isEqual, without } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { dependencyTypes } from '../../shared/constants/lists';
import { getDefaultDependencyTag } from '../../shared/utils/dates/dates';
import { splitDurationString } from '../../shared/utils/dates/durations';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import type { DurationUnitRecord } from '../contracts';
import { referencesOf } from './links';

/** Edits the type, the lag or lead, and the note of a dependency. They are stored in the dependent entry, the source. */
lazyModule('tavrin.dialogs').factory(
  'DependencySettingsDialog',
  inject(
    ['$translate', 'DateControlService', 'TavrinStore', 'TavrinUiDialogService', 'tavrinLazyLoad'],
    ($translate, { DURATION_UNITS, buildDurationString }, TavrinStore, TavrinUiDialogService, tavrinLazyLoad) =>
      ({ list, listElement, sourceListEntry, targetListEntry }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('DEPENDENCIES.SETTINGS'),
          templateUrl: '/lazy-modules/tavrin.dialogs/dependency-settings-dialog',
          isForm: true,
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const model = TavrinStore.entry({ listId: sourceListEntry.listId, uuid: sourceListEntry.uuid });
            // The entry's other dependencies may change while the dialog is open, and they are saved together with this one.
            const source$ = followResource($scope, model, sourceListEntry);
            // Reads the latest tags at each call, so the result must not be kept across user
            // input.
            const getTags = () => getEntryValue(source$.getValue(), listElement, 'tags') ?? {};
            const hasUpdatePermission$ = followRight($scope, TavrinStore, list, 'updateListEntries');

            // Stored settings override the defaults, and a target without a tag gets the defaults
            // alone.
            const tag = { ...getDefaultDependencyTag(), ...getTags()[targetListEntry.uuid] };
            // A lag that cannot be split is shown as 0 days.
            const [storedAmount, storedUnitName] = splitDurationString(tag.lag) ?? [0, 'day'];
            const storedUnit = Object.values(DURATION_UNITS).find(({ value }) => value === storedUnitName) ?? DURATION_UNITS.DAY;
            // A unit that is not offered, such as an imported month, stays available while the dependency uses it.
            const units = Object.values(DURATION_UNITS).filter(
              (unit) => unit === storedUnit || ['day', 'week', 'year'].includes(unit.value),
            );

            const selectedType$ = ObservableValue(dependencyTypes[tag.type] ?? dependencyTypes.sf);
            // The sign is shown as a choice of its own: a stored -3 becomes `lead` with the amount
            // 3, and `buildLag` puts the sign back.
            const selectedLagType$ = ObservableValue(storedAmount < 0 ? 'lead' : 'lag');
            const selectedLagDurationNumber$ = ObservableValue<number | string | null>(Math.abs(storedAmount));
            const selectedLagDurationUnit$ = ObservableValue(storedUnit);
            const text$ = ObservableValue(tag.text ?? '');
            // The field may hold a number, a string or null. Null and an empty string count as 0,
            // while letters give `NaN`, which `amountError$` reports.
            const getAmount = () => Number(selectedLagDurationNumber$.getValue() ?? 0);
            const amountError$ = computed($scope, [selectedLagDurationNumber$], () =>
              Number.isSafeInteger(getAmount()) && getAmount() >= 0 ? null : $translate.instant('DEPENDENCIES.INVALID_LAG'),
            );
            // Takes only the unit as an argument and reads the amount itself. That is why
            // `unitName$` below also depends on the amount, as the name changes between 1 and 2.
            const nameUnit = ({ translateIds }: DurationUnitRecord) =>
              $translate.instant(getAmount() === 1 ? translateIds.singular : translateIds.plural);

            function buildLag() {
              // A lead of 0 would be -0, which `|| 0` turns into 0.
              const amount = (selectedLagType$.getValue() === 'lead' ? -getAmount() : getAmount()) || 0;
              const unit = selectedLagDurationUnit$.getValue();
              // With amount and unit unchanged, the stored string is returned as it is, even if it
              // could not be split. Otherwise merely opening and submitting the dialog could
              // rewrite it.
              return amount === storedAmount && unit === storedUnit ? tag.lag : buildDurationString(amount, unit.value);
            }

            $dialog.setCloseHandler(async ({ isSubmit, resolve, reject }) => {
              if (!isSubmit || !hasUpdatePermission$.getValue()) return reject();
              // Neither `resolve` nor `reject` is called here, so an invalid amount does not
              // complete the dialog.
              if (amountError$.getValue()) return;
              // Read again at submit, because the update below writes the whole record, including
              // the tags of other targets.
              const current = getTags();
              const changed = {
                ...current[targetListEntry.uuid],
                type: selectedType$.getValue().type,
                text: text$.getValue(),
                lag: buildLag(),
              };
              const tags = { ...current, [targetListEntry.uuid]: changed };
              // Without a difference nothing is sent. If the update fails, `resolve` is not
              // reached.
              if (!isEqual(tags, current)) await TavrinStore.dispatch(model.update(toEntryValues(listElement, { tags })));
              resolve();
            });

            // Blocks a second click while the deletion is still running.
            let isDeleting = false;
            expose($scope, {
              list,
              sourceListEntry,
              targetListEntry,
              hasUpdatePermission$,
              selectedType$,
              selectedLagType$,
              selectedLagDurationNumber$,
              selectedLagDurationUnit$,
              amountError$,
              text$,
              types$: ObservableValue(Object.values(dependencyTypes)),
              unitName$: computed($scope, [selectedLagDurationUnit$, selectedLagDurationNumber$], nameUnit),
              getDurationSelectionDialog: () =>
                tavrinLazyLoad.makeDialog(
                  'tavrin.dialogs',
                  'TavrinUiSelectDialog',
                )({
                  key: 'value',
                  titleTranslateId: 'REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER',
                  options: units,
                  initialOption: selectedLagDurationUnit$.getValue(),
                  getTitleForOption: nameUnit,
                }),
              async deleteDependency() {
                if (isDeleting) return;
                isDeleting = true;
                // Built from the entry's current references, so that those added since the dialog
                // was opened are kept.
                const references = without(referencesOf(source$.getValue(), listElement), targetListEntry.uuid);
                // The store reports the failure and reverts the change.
                await TavrinStore.dispatch(model.update(toEntryValues(listElement, { references }))).catch(console.warn);
                isDeleting = false;
                // Also reached after a failed update, as the rejection is caught above. Edits in
                // the form are not submitted.
                $dialog.cancel();
              },
            });
          }),
        }),
  ),
);
