import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { DateEditResult } from '../../controls/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { accessProviders } from '../../shared/constants/access';
import { type Moment, moment } from '../../shared/dateTime';
import type { ElementRestrictions, EntryRestrictions } from '../../shared/records';
import { type Role, roles } from '../../shared/roles';
import { listRolesFor } from './accessRules';
import { alreadyReported } from './memberRows';

interface ExpiryOption {
  id: 'never' | 'seven-days' | 'thirty-days' | 'custom';
  label: string;
  days?: number;
}

const startOfDayIn = (days: number) => moment().add(days, 'days').startOf('day');

/** Creates a link to a list that is protected by a password. */
lazyModule('tavrin.dialogs').factory(
  'CreatePasswordProtectedAccessDialog',
  inject(
    ['$translate', 'tavrinLazyLoad', 'TavrinStore', 'TavrinUiDialogService', 'TavrinUiSelectDialog'],
    ($translate, tavrinLazyLoad, TavrinStore, TavrinUiDialogService, TavrinUiSelectDialog) =>
      ({ list }) =>
        TavrinUiDialogService.createDialog({
          listId: list.id,
          title: $translate.instant('PASSWORD_PROTECTED_ACCESSES'),
          isForm: true,
          isAction: true,
          templateUrl: '/lazy-modules/tavrin.dialogs/create-password-protected-access-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const days = $translate.instant('DATE_AND_TIME.DURATION_UNITS.DAYS');
            const expiryOptions: ExpiryOption[] = [
              { id: 'never', label: $translate.instant('RECURRENCE.REPEAT_ENTRY.REPEAT_END.NEVER') },
              { id: 'seven-days', label: `7 ${days}`, days: 7 },
              { id: 'thirty-days', label: `30 ${days}`, days: 30 },
              { id: 'custom', label: $translate.instant('SHARING.CUSTOM_EXPIRY') },
            ];
            const earliestExpiry = startOfDayIn(1);

            const name$ = ObservableValue('');
            const password$ = ObservableValue('');
            const role$ = ObservableValue<Role>(roles.readOnlyListUser);
            const expiryOption$ = ObservableValue(expiryOptions[0]);
            const customDate$ = ObservableValue<Moment>(earliestExpiry);
            const elementRestrictions$ = ObservableValue<ElementRestrictions | null>(null);
            const entryRestrictions$ = ObservableValue<EntryRestrictions | null>(null);
            const expiry$ = computed($scope, [expiryOption$, customDate$], (option, customDate) => {
              if (option.id === 'custom') return customDate;
              return option.days ? startOfDayIn(option.days) : null;
            });
            const isValid$ = computed(
              $scope,
              [name$, password$, expiry$],
              (name, password, expiry) => Boolean(name && password) && !expiry?.isBefore(earliestExpiry),
            );

            expose($scope, {
              list,
              name$,
              password$,
              role$,
              expiryOption$,
              elementRestrictions$,
              entryRestrictions$,
              isValid$,
              customDateText$: computed($scope, [customDate$], (date) => date.format('ll')),
              expiryText$: computed($scope, [expiry$], (expiry) =>
                $translate.instant(expiry ? 'ACCESS_WILL_EXPIRE_ON' : 'ACCESS_WILL_NEVER_EXPIRE', { date: expiry?.format('ll') }),
              ),
              getRoleDialog: () =>
                TavrinUiSelectDialog<Role>({
                  options: listRolesFor.password,
                  key: 'id',
                  initialOption: role$.getValue(),
                  getTitleForOption: ({ translateId }) => $translate.instant(translateId),
                  getSubTitleForOption: ({ descriptionTranslateId }) => $translate.instant(descriptionTranslateId),
                }),
              getExpiryDialog: () =>
                TavrinUiSelectDialog<ExpiryOption>({
                  title: $translate.instant('EXPIRATION_DATE'),
                  options: expiryOptions,
                  key: 'id',
                  displayKey: 'label',
                  initialOption: expiryOption$.getValue(),
                }),
              getDateDialog: () =>
                tavrinLazyLoad.makeDialog(
                  'tavrin.dialogs',
                  'SelectDayDialog',
                )({
                  title: $translate.instant('SHARING.CUSTOM_EXPIRY'),
                  date: customDate$.getValue(),
                  minDate: earliestExpiry.clone(),
                }),
              selectDate: ({ date }: DateEditResult) => date && customDate$.setValue(moment(date).startOf('day')),
            });

            $dialog.setCloseHandler(({ isCancel, resolve, reject }) => {
              if (isCancel) return reject();
              if (!isValid$.getValue()) return undefined;
              const [elementRestrictions, entryRestrictions] = [elementRestrictions$.getValue(), entryRestrictions$.getValue()];
              const action = TavrinStore.listAccesses({ listId: list.id }).create({
                uuid: createUuid(),
                roleId: role$.getValue().id,
                ...(elementRestrictions && { elementRestrictions }),
                ...(entryRestrictions && { entryRestrictions }),
                provider: accessProviders.PASSWORD,
                providerData: {
                  name: name$.getValue(),
                  password: password$.getValue(),
                  expires_at: expiry$.getValue()?.toISOString() ?? null,
                },
              });
              // Not added to the undo stack, which would keep the password in the page.
              return TavrinStore.dispatch(action, { addToUndoStack: false }).then(resolve, alreadyReported);
            });
          }),
        }),
  ),
);
