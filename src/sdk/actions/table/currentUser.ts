/*
 * Builds the table of actions on the signed-in user from the tools that it is given. Each action
 * starts from ofUser, either directly or through changing, which also adds an immediate change of
 * the held user. There, a callback computes the new fields, these are merged into the user at
 * once, and save then sends the request. Actions that spread only ofUser, such as those for
 * providers or the API key, define no immediate change, so they have nothing to show until the
 * response arrives.
 */
import { pick } from 'lodash-es';
import { hintsShownAgain } from '../../../shared/changes';
import type { CurrentUser, DeviceBackground, Stamp, UserSettings } from '../../../shared/records';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type { ActionDefinition, ActionDefinitions, Identifiers } from '../../types';
import { action, actionWith, type FamilyTools, heldRecord } from '../actionHandler';
import { presentValuesOf } from '../changes';

const text = { type: 'string' } as const;
/**
 * The list of types includes undefined but not null, so a flag may be left out but not cleared
 * with null.
 */
const optionalFlag = { type: ['boolean', 'undefined'] } as const;

/**
 * Only these keys are sent by UPDATE_CURRENT_USER, whereas its immediate change applies the whole
 * payload. A new profile field must be added here too. Otherwise, it would be shown but not sent.
 */
const keysOfProfile = ['fullname', 'username', 'initials', 'description', 'imageLink', 'trello_token', 'timezone', 'isImagePreferred'];

/** The signed-in user's profile, settings, e-mail addresses and sign-in methods. Every response contains the whole user. */
export default ({ resourceHandlers, tavrinFetch, tavrinFetchPreventSockets, isCurrentUserCached }: FamilyTools) => {
  const { CURRENT_USER } = resourceHandlers;
  const { buildUrl } = tavrinFetch;

  const ofUser = { resource: 'CURRENT_USER', publishType: 'CHANGED' } as const;
  // Ignores the error and the payload, so it suits only messages without values. CREATE_EMAIL
  // writes its own getErrorMessage because its text contains the address.
  const failing = (translateId: string) => ({ getErrorMessage: () => ({ translateId }) });

  /** Builds an action that is shown immediately if the user is loaded. */
  const changing = <Payload>(change: (user: CurrentUser, payload: Payload) => object) =>
    ({
      ...ofUser,
      isOptimisticUpdatePossible: isCurrentUserCached,
      // The merge is shallow: a field that the callback returns replaces the held one completely.
      // Callbacks that change a part of settings or emails must therefore return the whole object
      // or array, including the unchanged rest.
      optimistic(data, _identifiers, payload) {
        const user = heldRecord(CURRENT_USER, data, {});
        return CURRENT_USER.set(data, {}, { ...user, ...change(user, payload) });
      },
    }) satisfies Partial<ActionDefinition<Identifiers, Payload>>;

  return {
    INSTALL_APP: action({
      ...ofUser,
      payloadValidation: { appType: text },
      save: (_data, _identifiers, payload) => tavrinFetch.post('users/me/app-instances', payload),
    }),

    UNINSTALL_APP: action({
      ...ofUser,
      payloadValidation: { password: text, appType: text },
      save: (_data, _identifiers, payload) => tavrinFetch.delete('users/me/app-instances', payload),
    }),

    UPDATE_CURRENT_USER: actionWith<UncheckedPayloads['UPDATE_CURRENT_USER']>()({
      ...changing((_user, payload: Partial<CurrentUser>) => payload),
      async save(_data, _identifiers, payload) {
        // The immediate change can contain any field of the user, but the request is limited to
        // the profile keys.
        const response = await tavrinFetchPreventSockets.put<{ user: CurrentUser } | null>(
          'users/me/changeProfile',
          pick(payload, keysOfProfile),
        );
        // This response wraps the user in an object, so it is unwrapped here. An empty response
        // gives undefined.
        return response?.user;
      },
      ...failing('STORE.ERROR_MESSAGES.USER_UPDATE_FAILED'),
    }),

    UPDATE_CURRENT_USER_BACKGROUND: action({
      ...changing(({ settings }, { deviceType, ...background }: DeviceBackground & { deviceType: 'desktop' | 'tablet' | 'mobile' }) => {
        // For 'tablet', the key is 'tabletBackground'. The const assertion keeps the three
        // possible keys in the type, so that settings can be indexed with it.
        const key = `${deviceType}Background` as const;
        // Copies the settings and the background of this device, so { dark: true } keeps the held
        // backgroundId and the backgrounds of the other devices. A flag that is present but
        // undefined does overwrite the held value.
        return { settings: { ...settings, [key]: { ...settings?.[key], ...background } } };
      }),
      payloadValidation: {
        deviceType: { type: 'string', default: 'desktop' },
        backgroundId: { type: ['number', 'null'] },
        dark: optionalFlag,
        transparent: optionalFlag,
      },
      // Unlike the stored background, the request contains deviceType, since the URL does not name
      // the device.
      save: (_data, _identifiers, payload) => tavrinFetchPreventSockets.put('users/me/background', payload),
      ...failing('STORE.ERROR_MESSAGES.USER_UPDATE_FAILED'),
    }),

    DELETE_CURRENT_USER: action({
      ...ofUser,
      payloadValidation: { password: text, reason: { type: ['string', 'null', 'undefined'] } },
      async save(_data, _identifiers, payload) {
        await tavrinFetchPreventSockets.delete('users/me', payload);
        // The result is null instead of the response, because no user is left after the deletion.
        return null;
      },
      ...failing('PROFILE.SETTINGS.LEAVE.ERROR'),
    }),

    RESET_ONBOARDING: action({
      ...changing(({ settings }) => ({ settings: { ...settings, ...hintsShownAgain } })),
      save: () => tavrinFetchPreventSockets.put('/users/me/reset-onboarding'),
      ...failing('PROFILE.SETTINGS.ONBOARDING.ERROR'),
    }),

    UPDATE_USER_SETTINGS: actionWith<UncheckedPayloads['UPDATE_USER_SETTINGS']>()({
      ...changing(({ settings }, payload: Partial<UserSettings>) => ({ settings: { ...settings, ...payload } })),
      save: (_data, _identifiers, payload) => tavrinFetchPreventSockets.put('users/me/settings', payload),
      // The undo is the same action with a payload derived from the held settings and the
      // requested change. Without a loaded user there is nothing to return to, and the result is
      // null.
      getUndoAction(data, identifiers, payload) {
        const user = CURRENT_USER.get(data, {}) ?? null;
        return user && { action: 'UPDATE_USER_SETTINGS', identifiers, payload: presentValuesOf(user.settings, payload) };
      },
      ...failing('STORE.ERROR_MESSAGES.USER_UPDATE_FAILED'),
    }),

    ACCEPT_TERMS: actionWith<UncheckedPayloads['ACCEPT_TERMS']>()({
      // the payload is the timestamp itself
      ...changing((_user, terms_accepted_at: Date | Stamp) => ({ terms_accepted_at })),
      // The bare timestamp gets its field name here, as the callback above does for the held user.
      save: (_data, _identifiers, terms_accepted_at) => tavrinFetchPreventSockets.put('users/me/accept-terms', { terms_accepted_at }),
      ...failing('STORE.ERROR_MESSAGES.ACCEPT_TERMS_FAILED'),
    }),

    ACCEPT_PRIVACY_POLICY: action({
      ...changing((_user, payload: { privacy_policy_accepted_at: Date | Stamp }) => payload),
      payloadValidation: { privacy_policy_accepted_at: { type: 'date' } },
      // Here the payload already has the field name, so the same object serves as the change and
      // as the request body.
      save: (_data, _identifiers, payload) => tavrinFetchPreventSockets.put('users/me/accept-privacy-policy', payload),
      ...failing('STORE.ERROR_MESSAGES.ACCEPT_PRIVACY_POLICY_FAILED'),
    }),

    CREATE_EMAIL: action({
      ...changing(({ emails }, { email }: { email: string }) => ({ emails: [...emails, { email, isVerified: false, isPrimary: false }] })),
      payloadValidation: { email: text, password: text },
      // The password goes only to the server. The address that is shown meanwhile has no id,
      // because the callback cannot know it.
      save: (_data, _identifiers, payload) => tavrinFetch.post('users/me/emails', payload),
      getErrorMessage: (_data, _identifiers, { email }) => ({
        translateId: 'STORE.ERROR_MESSAGES.CREATE_EMAIL_FAILED',
        translateValues: { email },
      }),
    }),

    DEPRECATE_EMAIL: actionWith<UncheckedPayloads['DEPRECATE_EMAIL']>()({
      ...changing(({ emails }, { emailId }: { emailId: number }) => ({ emails: emails.filter(({ id }) => id !== emailId) })),
      // The callback removes the address by its id. One that CREATE_EMAIL has just added has no id
      // before the response, so it cannot be matched yet.
      save: (_data, _identifiers, { emailId }) => tavrinFetch.delete(buildUrl('emails/:emailAllId', { emailAllId: emailId })),
      ...failing('PROFILE.SETTINGS.EMAIL.DELETE_ERROR'),
    }),

    DEPRECATE_PROVIDER: action({
      ...ofUser,
      payloadValidation: { providerUUID: text },
      save: (_data, _identifiers, { providerUUID }) => tavrinFetch.delete(buildUrl('users/me/providers/:providerUUID', { providerUUID })),
      ...failing('PROFILE.SETTINGS.PROVIDERS.DELETE_ERROR'),
    }),

    CHANGE_API_KEY: action({
      ...ofUser,
      // The request carries no key, so there is nothing that could be shown in advance.
      save: () => tavrinFetchPreventSockets.put('users/me/apikey'),
      ...failing('PROFILE.SETTINGS.API_KEY.ERROR'),
    }),

    DISABLE_2FA: action({
      ...ofUser,
      payloadValidation: { token: text, password: text },
      save: (_data, _identifiers, payload) => tavrinFetchPreventSockets.delete('users/me/twofactor/setup', payload),
      ...failing('2FA.ERROR_DISABLE'),
    }),
  } satisfies ActionDefinitions;
};
