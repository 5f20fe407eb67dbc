import { ignoreCancel } from '../../binding/ignoreCancel';
import type { CurrentUser } from '../../shared/records';
import type { TavrinConfirmService } from '../../ui/contracts';
import type { AuthenticationService, TavrinStore } from '../contracts';

interface Options {
  authentication: Pick<AuthenticationService, 'currentUser' | 'updateCurrentUser'>;
  store: Pick<TavrinStore, 'currentUser' | 'accessToken' | 'internalLogout' | 'clearOfflineStorage'>;
  /** Returns whether this page has caused the next change of the user, and resets the flag. */
  takeOwnChange: () => boolean;
  /** Waits until the texts of the current language are loaded. */
  getTranslate: () => PromiseLike<(id: string, values?: Record<string, unknown>) => string>;
  /** Returns whether texts or changes of the user wait for the next sign-in. */
  hasUnsavedWork: () => boolean;
  getConfirmService: () => Pick<TavrinConfirmService, 'alert'>;
  goToLogout: () => unknown;
  reload: () => void;
}

interface Question {
  /** The ids of the texts. */
  title: string;
  text: string;
  button: string;
  /** Called after `prepare`. */
  values?: () => Record<string, unknown>;
  /** Called before the dialog opens. */
  prepare?: () => PromiseLike<unknown>;
  goOn: () => unknown;
}

interface CurrentUserWatcher {
  start(): void;
  /** Call this if the session has ended without an event of the data SDK. */
  handleSessionEnd(): void;
}

/**
 * Handles changes of the signed-in user: in this page, in another tab, or because the data SDK has newer data. Distinguishes these
 * cases, and asks the user to continue with the account that is signed in now.
 */
export function makeCurrentUserWatcher(options: Options): CurrentUserWatcher {
  const { authentication, store } = options;
  let isAlertOpen = false;
  let hasSignedOutHere = false;

  /** Shows one dialog at a time. It has a single button, so dismissing the dialog counts as pressing it. */
  async function ask({ title, text, button, values, prepare, goOn }: Question) {
    if (isAlertOpen) return;
    isAlertOpen = true;
    try {
      await prepare?.();
      const translate = await options.getTranslate();
      const shown = values?.();
      await ignoreCancel(
        options
          .getConfirmService()
          .alert({ title: translate(title), text: translate(text, shown), okButtonText: translate(button, shown) }),
      );
      await goOn();
    } catch (error) {
      console.error('Could not follow a change of the signed-in user:', error);
    } finally {
      isAlertOpen = false;
    }
  }

  function handleSignOut(prepare: () => PromiseLike<unknown>) {
    void ask({
      title: 'AUTHENTICATION_DIALOGS.LOGGED_OUT',
      text: 'AUTHENTICATION_DIALOGS.LOGGED_OUT_MESSAGE',
      button: 'AUTHENTICATION_DIALOGS.LOGIN_AGAIN',
      // signing out in another tab of this browser removes it
      values: () => ({ isKept: options.hasUnsavedWork() }),
      prepare,
      // another user may have signed in in the meantime, and must not be signed out
      goOn: () => (store.accessToken().get() ? options.reload() : options.goToLogout()),
    });
  }

  /** Background tabs notice a sign-out late, so there may already be a new session. */
  async function clearUnlessSignedIn() {
    if (!(await store.accessToken().load())) await store.internalLogout({ keepsChanges: true });
  }

  function handleChange(user: CurrentUser | null) {
    const previous = authentication.currentUser;
    if (options.takeOwnChange()) {
      // after signing out, the page is already being closed, and other tabs report it again when they clear their data
      hasSignedOutHere = !!previous && !user;
      if (!hasSignedOutHere) void authentication.updateCurrentUser({ user });
    } else if (!user) {
      if (previous && !hasSignedOutHere) handleSignOut(clearUnlessSignedIn);
    } else if (!previous) {
      void ask({
        title: 'AUTHENTICATION_DIALOGS.LOGGED_IN',
        text: 'AUTHENTICATION_DIALOGS.LOGGED_IN_MESSAGE',
        button: 'AUTHENTICATION_DIALOGS.CONTINUE_AS_USER',
        values: () => ({ user: user.fullname }),
        goOn: options.reload,
      });
    } else if (user.id !== previous.id) {
      void ask({
        title: 'AUTHENTICATION_DIALOGS.USER_CHANGED',
        text: 'AUTHENTICATION_DIALOGS.USER_CHANGED_MESSAGE',
        button: 'AUTHENTICATION_DIALOGS.CONTINUE_AS_USER',
        values: () => ({ user: user.fullname, previousUser: previous.fullname }),
        async goOn() {
          await store.clearOfflineStorage();
          options.reload();
        },
      });
    } else {
      void authentication.updateCurrentUser({ user });
    }
  }

  return {
    start() {
      store.currentUser().subscribe(handleChange);
    },
    handleSessionEnd: () => handleSignOut(() => store.internalLogout({ keepsChanges: true })),
  };
}
