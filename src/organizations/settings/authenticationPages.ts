/*
 * Registers the settings pages that decide how members of an organization sign in: with passwords,
 * through third-party providers or by single sign-on over SAML. Each factory takes organization$
 * and returns a page whose controller derives what the template shows from that observable and
 * sends changes through TavrinOrganizationService. The main page hands its own organization$ to
 * the pages it opens, so one new value reaches them together. The switches hold no state of their
 * own and move when the organization changes, while the SAML page keeps drafts that are checked
 * before they are sent.
 */
import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps } from '../../shared/editions';
import { describeError } from '../../shared/utils/errorOf';
import type { SamlConfig } from '../contracts';
import { makeDraft, type SwitchRow } from './pageHelpers';

/**
 * Pairs a key of ThirdPartyAuthenticationService.providers with the organization flag for that
 * provider. The summary and the switches both walk this list, so its order is the order on screen.
 */
const providerFlags = [
  ['GOOGLE', 'canUsersLoginWithGoogle'],
  ['FACEBOOK', 'canUsersLoginWithFacebook'],
  ['MICROSOFT', 'canUsersLoginWithMicrosoft'],
  ['TRELLO', 'canUsersLoginWithTrello'],
] as const;

lazyModule('tavrin.organization.settings')
  .factory(
    'OrganizationAuthenticationDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            titleId: 'AUTHENTICATION',
            templateUrl: '/lazy-modules/tavrin.organization.settings/authentication-page',
            controller: inject(
              [
                '$scope',
                '$translate',
                'OrganizationIPRestrictionsDialog',
                'OrganizationSAMLDialog',
                'ThirdPartyAuthenticationDialog',
                'ThirdPartyAuthenticationService',
                'TavrinOrganizationService',
              ],
              (
                $scope,
                $translate,
                OrganizationIPRestrictionsDialog,
                OrganizationSAMLDialog,
                ThirdPartyAuthenticationDialog,
                ThirdPartyAuthenticationService,
                organizations,
              ) => {
                // A missing canUsersLoginWithPassword counts as allowed: undefined and true both
                // give true for allowsPasswords$, and just false gives false.
                expose($scope, {
                  organization$,
                  allowsPasswords$: computed(
                    $scope,
                    [organization$],
                    ({ canUsersLoginWithPassword }) => canUsersLoginWithPassword !== false,
                  ),
                  togglePasswords: settings.withError(() => {
                    // Read when the switch is used, not when the page is built, so a second click
                    // works from the value the first one led to.
                    const { id, canUsersLoginWithPassword } = organization$.getValue();
                    // Uses the same reading of a missing flag as allowsPasswords$: undefined or
                    // true sends false, and false sends true.
                    return organizations.updatePermissions({
                      organizationId: id,
                      permissions: { canUsersLoginWithPassword: canUsersLoginWithPassword === false },
                    });
                  }),
                  providerSummary$: computed($scope, [organization$], (organization) => {
                    const enabled = providerFlags.filter(([, flag]) => organization[flag] === true);
                    // Joining an empty list gives an empty string, which is falsy, so the
                    // NO_SELECTION text takes its place.
                    return (
                      enabled.map(([key]) => ThirdPartyAuthenticationService.providers[key].displayName).join(', ') ||
                      $translate.instant('NO_SELECTION')
                    );
                  }),
                  getProvidersPage: () => ThirdPartyAuthenticationDialog({ organization$ }),
                  getSamlPage: () => OrganizationSAMLDialog({ organization$ }),
                  getIpRestrictionsPage: () => OrganizationIPRestrictionsDialog({ organization$ }),
                });
              },
            ),
          }),
    ),
  )

  .factory(
    'ThirdPartyAuthenticationDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            titleId: 'THIRD_PARTY_AUTH_TITLE',
            templateUrl: '/lazy-modules/tavrin.organization.settings/providers-page',
            controller: inject(
              ['$scope', 'ThirdPartyAuthenticationService', 'TavrinOrganizationService'],
              ($scope, ThirdPartyAuthenticationService, organizations) => {
                expose($scope, {
                  rows$: computed($scope, [organization$], (organization) =>
                    providerFlags.map(([key, flag]): SwitchRow => {
                      // Destructuring throws if a key has no entry in providers, so a provider
                      // added to providerFlags needs one there too.
                      const { displayName, icon } = ThirdPartyAuthenticationService.providers[key];
                      const isOn = organization[flag] !== false;
                      // The request names this one flag through a computed key. The closure keeps
                      // the isOn of its own row, and a new organization value builds new rows with
                      // new closures.
                      const toggle = settings.withError(() =>
                        organizations.updatePermissions({ organizationId: organization.id, permissions: { [flag]: !isOn } }),
                      );
                      return { id: key, title: displayName, iconClassNames: `fa ${icon}`, isOn, toggle };
                    }),
                  ),
                });
              },
            ),
          }),
    ),
  )

  .factory(
    'OrganizationSAMLDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            titleId: 'SSO_AUTH_TITLE',
            templateUrl: '/lazy-modules/tavrin.organization.settings/saml-page',
            controller: inject(
              ['$scope', '$translate', 'TavrinUrlService', 'TavrinOrganizationService'],
              ($scope, $translate, TavrinUrlService, organizations) => {
                // Taken once, because the URLs and requests of this page belong to one
                // organization for as long as it is open.
                const organizationId = organization$.getValue().id;
                // Shown as the sign-in URL and also the base of the ACS URLs in urls$, which
                // append /acs to it. A change here changes both.
                const signInUrl = TavrinUrlService.getAbsolutePath(`api/v1/auth/saml/organizations/${organizationId}`);
                const isEnabled$ = computed($scope, [organization$], ({ samlIsEnabled }) => samlIsEnabled === true);
                const requestError$ = ObservableValue('');
                // Builds one form field: an editable draft fed by the stored value, with null or
                // undefined turned into an empty string, and a message of its own. The fallback
                // lets enable call string methods on the value without a null check.
                const makeInput = (key: 'samlLoginUrl' | 'samlEntityId' | 'samlCertificate') => ({
                  value$: makeDraft(
                    $scope,
                    computed($scope, [organization$], (organization) => organization[key] ?? ''),
                  ),
                  error$: ObservableValue(''),
                });
                const loginUrl = makeInput('samlLoginUrl');
                const entityId = makeInput('samlEntityId');
                const certificate = makeInput('samlCertificate');

                // Shared by enable and disable. It handles a failed request itself by filling
                // requestError$, so its promise still resolves and callers can't tell failure from
                // success by awaiting it.
                async function send(config: SamlConfig) {
                  // Cleared before the request, so a message from an earlier attempt doesn't stay
                  // beside a new one.
                  requestError$.setValue('');
                  try {
                    const saved = await organizations.updateSAMLConfig({ organizationId, config });
                    // The drafts take the values from the response, not the ones typed, so the
                    // inputs show what was stored. After a failure these lines are skipped and the
                    // user's text remains.
                    loginUrl.value$.setValue(saved.samlLoginUrl ?? '');
                    entityId.value$.setValue(saved.samlEntityId ?? '');
                    certificate.value$.setValue(saved.samlCertificate ?? '');
                  } catch (error) {
                    // The general text is used when describeError gives null or undefined.
                    requestError$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
                  }
                }

                /** Also saves changed values while single sign-on is on. */
                async function enable() {
                  // The order matters: the destructuring on the next line assigns the values by
                  // position.
                  const inputs = [loginUrl, entityId, certificate];
                  const [samlLoginUrl, samlEntityId, samlCertificate] = inputs.map(({ value$ }) => value$.getValue());
                  // The checks for all three inputs run before the decision to send, so the user
                  // sees every problem at once. A check that passes writes an empty string, which
                  // removes the message of an earlier attempt.
                  loginUrl.error$.setValue(samlLoginUrl.startsWith('http') ? '' : $translate.instant('ERROR_MESSAGES.MUST_BE_A_VALID_URL'));
                  for (const { value$, error$ } of [entityId, certificate])
                    error$.setValue(value$.getValue() ? '' : $translate.instant('ERROR_MESSAGES.CANNOT_BE_EMPTY'));
                  // An empty message means the input passed. With a URL that passes, an empty
                  // entity id and a filled certificate, the second message is set, some finds it
                  // and nothing is sent.
                  if (!inputs.some(({ error$ }) => error$.getValue()))
                    await send({ samlIsEnabled: true, samlLoginUrl, samlEntityId, samlCertificate });
                }

                async function disable() {
                  // The request below waits for this promise, so a rejection leaves single sign-on
                  // as it is.
                  await settings.confirm(['SAML_DISABLE_CONFIRM_TITLE', 'SAML_DISABLE_CONFIRM_MESSAGE', 'BUTTONS.DISABLE']);
                  // Leaves the three values out of the request. The inputs are then filled from
                  // the response, as after enabling.
                  await send({ samlIsEnabled: false });
                }

                // hasChanges$ compares by position, so its sources after organization$ must stay
                // in the order of the stored values. With single sign-on on, drafts u, e, d
                // against stored u, e, c give true; with it off the result is false whatever was
                // typed, and toggle is then the way to send the drafts. urls$ adds one ACS URL for
                // each app whose type is truthy in organization.apps.
                expose($scope, {
                  isEnabled$,
                  requestError$,
                  loginUrl,
                  entityId,
                  certificate,
                  hasChanges$: computed(
                    $scope,
                    [organization$, loginUrl.value$, entityId.value$, certificate.value$],
                    ({ samlIsEnabled, samlLoginUrl, samlEntityId, samlCertificate }, ...values) =>
                      samlIsEnabled === true && !isEqual(values, [samlLoginUrl, samlEntityId, samlCertificate]),
                  ),
                  save: settings.withError(enable),
                  toggle: settings.withError(() => (isEnabled$.getValue() ? disable() : enable())),
                  urls$: computed($scope, [organization$], (organization) => [
                    {
                      label: $translate.instant('ORGANIZATION_SAML.METADATA_URL'),
                      url: TavrinUrlService.getAbsolutePath(`api/v1/organizations/${organizationId}/saml/metadata`),
                    },
                    { label: $translate.instant('ORGANIZATION_SAML.SIGN_IN_URL'), url: signInUrl },
                    ...Object.values(apps)
                      .filter(({ type }) => organization.apps?.[type])
                      .map((app) => ({
                        label: $translate.instant('ORGANIZATION_SAML.ACS_URL', { app: settings.toEdition(app.type).name }),
                        url: TavrinUrlService.convertToAppUrl(`${signInUrl}/acs`, app),
                      })),
                  ]),
                });
              },
            ),
          }),
    ),
  );
