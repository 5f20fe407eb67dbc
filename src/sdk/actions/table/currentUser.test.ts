import { isEqual, omitBy } from 'lodash-es';
import { expect, it } from 'vitest';
import type { StateTree } from '../../types';
import { type Case, tryAction, tryCases, waits } from '../testing';

const emails = [{ id: 1, email: 'a@b.c', isVerified: true, isPrimary: true }];
const user: any = { id: 7, fullname: 'Anna', emails, settings: { language: 'en', userTagsInfoDismissed: true } };
const before = { currentUser: user };
const response = { ...user, initials: 'AB' };

/** Returns the values of the user that have changed. */
const describeState = ({ currentUser }: StateTree) => omitBy(currentUser as any, (value, key) => isEqual(value, user[key]));
const [changed, told] = [{ initials: 'AB' }, 'CURRENT_USER {} user: 7'];
const settings = (further: object) => ({ settings: { ...user.settings, ...further } });
const hints = Object.fromEntries(
  [
    'textfield',
    'listElementSettings',
    'workspaceOnboardingVideo',
    'themeOnboarding',
    'addElementExampleInDetailsView',
    'taskAddon',
    'userAssignments',
    'userTags',
  ].map((name) => [`${name}${/Video|theme|Example/.test(name) ? '' : 'Info'}Dismissed`, false]),
);
const noon = '2024-01-01T12:00:00.000Z';

// biome-ignore format: a table
const cases: Case[] = [
  ['INSTALL_APP', {}, before, { appType: 'pemmo' }, response,
    'post users/me/app-instances {"appType":"pemmo"}', waits, '', changed, told],
  ['UNINSTALL_APP', {}, before, { password: 'x', appType: 'pemmo' }, response,
    'delete users/me/app-instances {"password":"x","appType":"pemmo"}', waits, '', changed, told],
  ['UPDATE_CURRENT_USER', {}, before, { fullname: 'Bea', isSuperAdmin: false }, { user: response },
    'silently put users/me/changeProfile {"fullname":"Bea"}', { fullname: 'Bea', isSuperAdmin: false }, told, changed, told],
  ['UPDATE_CURRENT_USER_BACKGROUND', {}, before, { backgroundId: null, dark: true }, response,
    'silently put users/me/background {"backgroundId":null,"dark":true,"deviceType":"desktop"}', settings({ desktopBackground: { backgroundId: null, dark: true } }), told, changed, told],
  ['DELETE_CURRENT_USER', {}, before, { password: 'x' }, response,
    'silently delete users/me {"password":"x"}', waits, '', {}, ''],
  ['RESET_ONBOARDING', {}, before, undefined, response,
    'silently put users/me/reset-onboarding', settings(hints), told, changed, told],
  ['UPDATE_USER_SETTINGS', {}, before, { language: 'de' }, response,
    'silently put users/me/settings {"language":"de"}', settings({ language: 'de' }), told, changed, told],
  ['ACCEPT_TERMS', {}, before, new Date(noon), response,
    `silently put users/me/accept-terms {"terms_accepted_at":"${noon}"}`, { terms_accepted_at: noon }, told, changed, told],
  ['ACCEPT_PRIVACY_POLICY', {}, before, { privacy_policy_accepted_at: new Date(noon) }, response,
    `silently put users/me/accept-privacy-policy {"privacy_policy_accepted_at":"${noon}"}`, { privacy_policy_accepted_at: noon }, told, changed, told],
  ['CREATE_EMAIL', {}, before, { email: 'd@e.f', password: 'x' }, response,
    'post users/me/emails {"email":"d@e.f","password":"x"}', { emails: [...emails, { email: 'd@e.f', isVerified: false, isPrimary: false }] }, told, changed, told],
  ['DEPRECATE_EMAIL', {}, before, { emailId: 1 }, response,
    'delete emails/1', { emails: [] }, told, changed, told],
  ['DEPRECATE_PROVIDER', {}, before, { providerUUID: 'p' }, response,
    'delete users/me/providers/p', waits, '', changed, told],
  ['CHANGE_API_KEY', {}, before, undefined, response,
    'silently put users/me/apikey', waits, '', changed, told],
  ['DISABLE_2FA', {}, before, { token: '123456', password: 'x' }, response,
    'silently delete users/me/twofactor/setup {"token":"123456","password":"x"}', waits, '', changed, told],
];
tryCases(cases, describeState);

it('changes the background of one type of device, and only the given properties', async () => {
  const backgrounds = { desktopBackground: { backgroundId: 1, dark: true }, mobileBackground: { backgroundId: 2, dark: true } };
  const { shown } = await tryAction('UPDATE_CURRENT_USER_BACKGROUND', {
    before: { currentUser: { ...user, settings: backgrounds } },
    payload: { deviceType: 'mobile', backgroundId: 3 },
  });
  expect(shown.currentUser?.settings).toEqual({ ...backgrounds, mobileBackground: { backgroundId: 3, dark: true } });
});

it('an undo restores the former settings', async () => {
  const payload = { language: 'de', soundEnabled: true };
  expect((await tryAction('UPDATE_USER_SETTINGS', { before, payload })).undo?.payload).toEqual({ language: 'en' });
  const unknown = await tryAction('UPDATE_USER_SETTINGS', { payload, response });
  expect([unknown.isPossible, unknown.undo, unknown.merged.currentUser]).toEqual([false, null, response]);
});
