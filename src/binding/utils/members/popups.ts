/*
 * Opens centred pop-up windows and can wait for one message from them, such as a login result. The
 * waiting variant listens for messages and checks periodically whether the window still exists;
 * whichever ends first settles the promise and stops both. A message counts only if it comes from
 * the pop-up itself, and its origin then decides between resolving and rejecting.
 */
import { isEqual } from 'lodash-es';
import { inject } from '../../../framework/injectables';
import type { Utils } from '../../contracts';
import { membersOfUtils } from '../utilsService';

/** The interval in ms at which to check whether the user has closed the pop-up. */
const closingCheck = 1000;

membersOfUtils.push(
  inject(['$injector', '$q'], ($injector, $q) => {
    const members: Pick<Utils, 'openPopupCenter' | 'openPostMessagePopup'> = {
      openPopupCenter(url, name, width, height) {
        const { documentElement } = document;
        // In a window 1200 pixels wide at screen position 100, a pop-up of 500 gets left = 600 -
        // 250 + 100 = 450.
        const left = (innerWidth || documentElement.clientWidth || screen.width) / 2 - width / 2 + (window.screenLeft ?? 0);
        const top = (innerHeight || documentElement.clientHeight || screen.height) / 2 - height / 2 + (window.screenTop ?? 0);
        const popup = window.open(url, name, `width=${width}, height=${height}, top=${top}, left=${left}`);
        if (!popup) window.alert($injector.get('$translate').instant('PLEASE_UNBLOCK_POPUPS'));
        popup?.focus();
        return popup;
      },

      openPostMessagePopup: ({ url, popupName, width, height, origin }) =>
        $q((resolve, reject) => {
          let popup: Window | null = null;
          const isFromPopup = (source: MessageEventSource | null) => {
            if (!source || !popup) return false;
            // the desktop shell returns a different object for the same window
            return source === popup || ($injector.get('tavrinIsInsideElectron') && isEqual(source, popup));
          };
          const onMessage = ({ source, origin: sender, data }: MessageEvent) => {
            // Messages of other windows are ignored, and the waiting goes on.
            if (!isFromPopup(source)) return;
            // Stops the check before the window is closed, so that this closing is not reported as
            // one by the user.
            stop();
            popup?.close();
            if (sender === origin) resolve(data);
            else reject(new Error('Event origin did not match'));
          };
          const check = setInterval(() => {
            // A blocked pop-up leaves popup null, so the first check rejects with isPopupClosed
            // too.
            if (popup && !popup.closed) return;
            stop();
            reject(Object.assign(new Error('Popup has been closed.'), { isPopupClosed: true }));
          }, closingCheck);
          const stop = () => {
            clearInterval(check);
            removeEventListener('message', onMessage);
          };

          // before the pop-up opens, so that no message is missed
          addEventListener('message', onMessage);
          popup = members.openPopupCenter(url, popupName, width, height);
        }),
    };
    return members;
  }),
);
