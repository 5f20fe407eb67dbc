import { uniq, without } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { describeError } from '../../shared/utils/errorOf';
import { isIpAddress } from './isIpAddress';
import { handled, makeDraft } from './pageHelpers';

lazyModule('tavrin.organization.settings').factory(
  'OrganizationIPRestrictionsDialog',
  inject(
    ['OrganizationSettingsService'],
    (settings) =>
      ({ organization$ }) =>
        settings.createPage({
          titleId: 'IP_RESTRICTIONS',
          templateUrl: '/lazy-modules/tavrin.organization.settings/ip-restrictions-page',
          controller: inject(
            ['$dialog', '$scope', '$translate', 'TavrinConfirmService', 'TavrinStore', 'ToastService', 'TavrinOrganizationService'],
            ($dialog, $scope, $translate, TavrinConfirmService, TavrinStore, ToastService, organizations) => {
              const addresses$ = makeDraft(
                $scope,
                computed($scope, [organization$], ({ settings }): string[] => settings?.ipAddressRestrictions?.[0]?.addresses ?? []),
              );
              const input$ = ObservableValue('');
              const typed$ = computed($scope, [input$], (input) => input.trim().toLowerCase());
              const isInvalid$ = computed($scope, [typed$], (typed) => typed !== '' && !isIpAddress(typed));
              const isSaving$ = ObservableValue(false);
              const isRestricted$ = computed(
                $scope,
                [organization$],
                (organization) => !!organization.settings?.ipAddressRestrictions?.length,
              );
              const add = (address: string) => addresses$.setValue(uniq([...addresses$.getValue(), address]));
              function addTyped() {
                if (!typed$.getValue() || isInvalid$.getValue()) return;
                add(typed$.getValue());
                input$.setValue('');
              }

              /** Resolves with false after a failure, once the user has closed the alert. */
              async function send(ipAddressRestrictions: { addresses: string[] }[]): Promise<boolean> {
                try {
                  await organizations.updateSettings({ organizationId: organization$.getValue().id, settings: { ipAddressRestrictions } });
                  return true;
                } catch (error) {
                  await ignoreCancel(
                    TavrinConfirmService.alert({
                      title: $translate.instant('IP_RESTRICTIONS_COULD_NOT_BE_SAVED'),
                      text: describeError(error),
                    }),
                  );
                  return false;
                }
              }

              expose($scope, {
                addresses$,
                input$,
                isInvalid$,
                isSaving$,
                isRestricted$,
                remove: (address: string) => addresses$.setValue(without(addresses$.getValue(), address)),
                addTyped,
                addCurrent: settings.withError(async () => isSaving$.getValue() || add((await TavrinStore.getCurrentIP()).ip)),
                async save() {
                  if (!addresses$.getValue().length || isSaving$.getValue() || isInvalid$.getValue()) return;
                  addTyped();
                  isSaving$.setValue(true);
                  if (await send([{ addresses: addresses$.getValue() }])) {
                    ToastService.create({
                      type: ToastService.SUCCESS,
                      title: $translate.instant('IP_RESTRICTIONS_WERE_SAVED'),
                      timeout: 3000,
                    });
                  }
                  isSaving$.setValue(false);
                },
                disable: handled(async () => {
                  if (!isRestricted$.getValue()) return;
                  await settings.confirm(['DISABLE_IP_RESTRICTIONS', 'DISABLE_IP_RESTRICTIONS_CONFIRMATION', 'BUTTONS.REMOVE'], {
                    isDanger: true,
                  });
                  await send([]);
                  $dialog.submit();
                }),
              });
            },
          ),
        }),
  ),
);
