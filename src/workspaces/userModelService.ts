/*
 * Maps operations on user accounts to requests of `TavrinRest`, and returns the promise of each
 * request. Addresses with `me` stand for the signed-in user, so those methods take no user id.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { path } from '../shared/urls';

module('kelbro.models').factory(
  'UserModelService',
  inject(['TavrinRest'], (TavrinRest) => ({
    changeTokensForMe: (tokens) => TavrinRest.put('users/me/tokens', tokens),
    changePasswordForMe: (passwords) => TavrinRest.put('users/me/changePassword', passwords),
    // The password is sent in the request body, so it does not become part of the address.
    verifyPasswordForMe: (password) => TavrinRest.post('users/me/verifyPassword', { password }),
    isEmailAvailable: (query) => TavrinRest.get('users/isEmailAvailable', { query }),
    // The id is a variable part of the address and goes through `path`, unlike the fixed
    // addresses. There is nothing to send, hence the empty body.
    resendVerificationEmail: (emailAllId) => TavrinRest.post(path`emails/${emailAllId}/resendVerificationEmail`, {}),
    updateNewsletterStatusForMe: (newNewsletterStatus) => TavrinRest.put('users/me/newsletterStatus', { newNewsletterStatus }),
    emailMeThisListAddress: (listId, hash) => TavrinRest.post('users/me/sendListAddress', { listId, hash }),
  })),
);
