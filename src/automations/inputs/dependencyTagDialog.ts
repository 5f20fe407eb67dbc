/*
 * Opens a dialog for the details of one dependency and resolves with a complete new tag. The
 * stored lag is one signed duration, which is split into a kind, an amount without sign and a unit
 * for editing, and is joined again on closing. Until then the edits live in local observables, so
 * a cancelled dialog leaves the given tag untouched.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { DurationUnitRecord } from '../../controls/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { dependencyTypes } from '../../shared/constants/lists';
import type { DependencyTag } from '../../shared/records';
import { splitDurationString } from '../../shared/utils/dates/durations';
import { makeSelectDialog } from '../model/editing';
import { toWholeNumber } from './dateValues';

/**
 * The order matters: the dialog picks the initial kind by index, 0 for lag and 1 for lead. `sign`
 * turns the amount back into a signed duration.
 */
const lagKinds = [
  { id: 'lag', translateId: 'DEPENDENCIES.LAG', sign: 1 },
  { id: 'lead', translateId: 'DEPENDENCIES.LEAD', sign: -1 },
];

/** Edits the type, the lag or lead, and the note of a dependency that an action sets. */
lazyModule('tavrin.automations').factory(
  'AutomationDependencyTagSettingsDialog',
  inject(
    ['$injector', '$translate', 'DateControlService', 'TavrinUiDialogService'],
    ($injector, $translate, { DURATION_UNITS, buildDurationString }, TavrinUiDialogService) =>
      ({ tag }) =>
        TavrinUiDialogService.createDialog<DependencyTag>({
          title: $translate.instant('DEPENDENCIES.DEPENDENCY_DETAILS'),
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          templateUrl: '/lazy-modules/tavrin.automations/dependency-tag-settings-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            // Without a lag that can be split, the dialog starts with 0 days.
            const [storedAmount, storedUnitName] = splitDurationString(tag?.lag) ?? [0, 'day'];
            const storedUnit = Object.values(DURATION_UNITS).find(({ value }) => value === storedUnitName) ?? DURATION_UNITS.DAY;
            // Offer an additional unit, such as months, if the tag already uses it.
            const units = Object.values(DURATION_UNITS).filter(
              (unit) => unit === storedUnit || ['day', 'week', 'year'].includes(unit.value),
            );

            const type$ = ObservableValue(dependencyTypes[tag?.type ?? 'sf'] ?? dependencyTypes.sf);
            // The sign moves into the kind and the amount loses it: a stored amount of -2 shows as
            // a lead of 2, while 0 counts as a lag.
            const lagKind$ = ObservableValue(lagKinds[storedAmount < 0 ? 1 : 0]);
            const amount$ = ObservableValue<number | string>(Math.abs(storedAmount));
            const unit$ = ObservableValue(storedUnit);
            const text$ = ObservableValue<string>(tag?.text ?? '');
            // The input may hold text, so the amount is converted on each read. Text that is no
            // number counts as 0, and 2.5 counts as 2.
            const getAmount = () => toWholeNumber(amount$.getValue());
            // Reads the amount by itself, which is why `unitName$` lists `amount$` as a source:
            // without it, the name would stay plural after a change from 2 to 1. An amount of 0
            // takes the plural.
            const nameUnit = ({ translateIds }: DurationUnitRecord) =>
              $translate.instant(translateIds[getAmount() === 1 ? 'singular' : 'plural']);

            expose($scope, {
              types$: ObservableValue(Object.values(dependencyTypes)),
              selectedType$: type$,
              lagKind$,
              amount$,
              unit$,
              unitName$: computed($scope, [unit$, amount$], nameUnit),
              text$,
              getLagKindDialog: () =>
                makeSelectDialog($injector, {
                  key: 'id',
                  titleTranslateId: 'DEPENDENCIES.TYPE',
                  options: lagKinds,
                  initialOption: lagKind$.getValue(),
                  getTitleForOption: ({ translateId }) => $translate.instant(translateId),
                }),
              getUnitDialog: () =>
                makeSelectDialog($injector, {
                  key: 'value',
                  titleTranslateId: 'REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER',
                  options: units,
                  initialOption: unit$.getValue(),
                  getTitleForOption: nameUnit,
                }),
            });

            $dialog.setCloseHandler(({ isCancel, resolve, reject }) => {
              // Cancelling rejects, so code waiting for a tag must expect a rejection.
              if (isCancel) return reject();
              // A lead of 3 gives 3 * -1 = -3. For a lead of 0 the product is negative zero, which
              // `|| 0` turns into 0 before the duration text is built.
              const lag = buildDurationString(getAmount() * lagKind$.getValue().sign || 0, unit$.getValue().value);
              resolve({ type: type$.getValue().type, lag, text: text$.getValue() });
            });
          }),
        }),
  ),
);
