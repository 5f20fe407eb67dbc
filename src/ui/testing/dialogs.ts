import { defaults } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { jQuery } from '../../framework/jquery';
import type { DialogOptions } from '../contracts';
import { kitInjector, wait } from './kit';

export function makeTestStorage() {
  const values = new Map<string, string>();
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
    getKeys: () => [...values.keys()],
  };
}

/** Opens real dialogs in a page of the given size. Tests must also import `ui/dialogs`, `ui/shortcuts` and `ui/widgets`. */
export function dialogKit(provide: Parameters<typeof kitInjector>[0] = {}, size = { width: 1280, height: 800 }) {
  const session = {
    getCurrentUserId: () => undefined,
    isAuthenticated: () => false,
    isAuthenticated$: ObservableValue(false),
    isRegistered$: ObservableValue(false),
  };
  const injector = kitInjector({
    DimensionsService: { app$: { getValue: () => size } },
    LocalStorageService: makeTestStorage(),
    SessionStorageService: makeTestStorage(),
    TavrinMobileService: { isKeyboardOpen: () => false, accessoryBarIsVisible$: ObservableValue(false) },
    appConfig: { get: (key: string) => (/Middleware$|transform/.test(key) ? (value: unknown) => value : {}) },
    mobileAppIsPaused$: ObservableValue(false),
    ...provide,
    // dialogs always follow the session; the object stays the test's own
    AuthenticationService: defaults(provide.AuthenticationService ?? {}, session),
  });
  const service = injector.get('TavrinUiDialogService');
  const $rootScope = injector.get('$rootScope');
  const digest = () => $rootScope.$digest();
  const settle = async (milliseconds = 30) => {
    await wait(milliseconds);
    // each step of closing a dialog takes one or two turns of the event loop, regardless of the machine
    for (let turn = 0; turn < 12; turn += 1) {
      digest();
      await wait(0);
    }
  };

  return {
    injector,
    service,
    digest,
    /** Waits until the dialogs have finished their current work. */
    settle,
    /** Waits until closed dialogs have been removed from the page. */
    async closed() {
      await settle();
      while (document.querySelector('.tavrin-ui-dialog-window--leave')) await settle();
      // and until they have released the keys
      await settle(0);
    },
    /** Opens a page and records its result. */
    open(options: DialogOptions = {}) {
      const dialog = service.createDialog({ template: '<p>page</p>', ...options });
      const outcome: { result?: unknown; reason?: unknown } = {};
      dialog.open().then(
        (result) => {
          outcome.result = result;
        },
        (reason) => {
          outcome.reason = reason;
        },
      );
      return Object.assign(dialog, { outcome });
    },
    press: (key: string, keyCode: number, target: EventTarget = document.body) =>
      target.dispatchEvent(Object.assign(new KeyboardEvent('keydown', { key, keyCode, bubbles: true, cancelable: true } as any))),
    boxes: () => jQuery('.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--leave) > .tavrin-ui-dialog') as JQLite,
  };
}
