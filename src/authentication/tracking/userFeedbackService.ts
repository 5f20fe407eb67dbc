/*
 * Creates the service that loads, opens and hides the support chat and opens the support page.
 * Opening and hiding both go through `loadWidget`, which shares one promise between callers and
 * forgets it after a failure, so that the next call tries again. The visibility is kept in a
 * persisted value that changes only after the widget has been opened or hidden.
 */
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { loadScript } from '../../binding/utils/loadScript';
import { type Injector, inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { wait } from '../../shared/utils/wait';
import type { UserFeedbackService } from '../contracts';
import { readTrackingSettings, type TrackingSettings } from './settings';

const POLL_INTERVAL_MS = 100;
/**
 * Counted from the moment the widget is initialized, so the time for loading its script is not
 * included.
 */
const LOAD_TIMEOUT_MS = 120_000;

/** The interface that the widget's script must provide as `window.supportChat`. */
export interface ChatWidget {
  init(options: { token: string; host: string }): void;
  setUser(user: { externalId: string; firstName: string; email?: string }): void;
  setUserProperties(properties: { version: string }): void;
  isLoaded(): boolean;
  show(): void;
  open(): void;
  hide(): void;
}

async function fetchWidget(scriptUrl: string) {
  await loadScript(scriptUrl);
  return (window as { supportChat?: ChatWidget }).supportChat;
}

export function makeUserFeedbackService(
  $injector: Injector,
  { chat, supportPageUrl }: Pick<TrackingSettings, 'chat' | 'supportPageUrl'>,
  getWidget = fetchWidget,
): UserFeedbackService {
  const { isMobileApp, version } = $injector.get('globals');
  const isChatVisible$ = $injector.get('$rootScope').PersistedObservableValue({ key: 'tavrin-support-chat-is-visible', value: false });
  const isChatSupported = () => Boolean(chat.scriptUrl && chat.token) && !isMobileApp && !$injector.get('tavrinIsInsideElectron');
  let loading: Promise<ChatWidget> | undefined;

  async function startWidget() {
    const organization = await $injector.get('TavrinOrganizationService').getOrganizationOfCurrentUser();
    // A failed load is logged and gives undefined, so it ends in the same error as a script that
    // doesn't provide the widget.
    const widget = await getWidget(chat.scriptUrl).catch(console.warn);
    if (!widget) throw new Error('Chat could not be loaded.');
    widget.init({ token: chat.token, host: chat.host });
    const user = $injector.get('AuthenticationService').currentUser;
    if (user) {
      const email = user.emails?.find(({ isPrimary }) => isPrimary)?.email;
      // The full name `Ada L.` gives `Ada`. Without a primary address, the `email` property is
      // left out entirely.
      widget.setUser({ externalId: String(user.id), firstName: user.fullname.split(' ')[0], ...(email && { email }) });
    }
    if (organization) widget.setUserProperties({ version });
    return widget;
  }

  // Catches the failure of `load` itself, because `loadWidget` doesn't wait for this function. The
  // wait for `isLoaded` only affects the toast; callers continue as soon as the widget is
  // initialized.
  async function showProgress(load: Promise<ChatWidget>) {
    const tellFailure = startAttempt($injector, { textId: 'LOADING_CHAT_FAILED' });
    const toast = $injector.get('ToastService').create({ title: $injector.get('$translate').instant('LOADING_CHAT'), showSpinner: true });
    try {
      const widget = await load;
      const deadline = Date.now() + LOAD_TIMEOUT_MS;
      while (!widget.isLoaded()) {
        if (Date.now() > deadline) throw new Error('Initilizing the chat timed out.');
        await wait(POLL_INTERVAL_MS);
      }
      toast.dismiss();
    } catch (error) {
      console.warn(error);
      toast.dismiss();
      tellFailure();
    }
  }

  function loadWidget() {
    if (!isChatSupported()) return Promise.reject(new Error('Chat is not supported'));
    if (!loading) {
      // Resets `loading` to allow a retry, and throws again so that the waiting callers fail too.
      loading = startWidget().catch((error) => {
        loading = undefined;
        throw error;
      });
      void showProgress(loading);
    }
    return loading;
  }

  async function openWidget() {
    const widget = await loadWidget();
    widget.show();
    widget.open();
  }

  async function showChat() {
    if (isChatVisible$.getValue()) return;
    await openWidget();
    // Set last, so the chat still counts as hidden if loading fails.
    isChatVisible$.setValue(true);
  }

  async function hideChat() {
    if (!isChatVisible$.getValue()) return;
    // If the chat is visible from an earlier start, the widget may not be loaded yet, so hiding
    // can load it first.
    (await loadWidget()).hide();
    isChatVisible$.setValue(false);
  }

  return {
    isChatVisible$: isChatVisible$.readOnly(),
    isChatSupported,
    showChat,
    hideChat,
    toggleChat: () => (isChatVisible$.getValue() ? hideChat() : showChat()),
    openSupportPage() {
      const urls = $injector.get('TavrinUrlService');
      urls.openInNewTab(supportPageUrl || urls.getAbsoluteMarketingPath(urls.marketingPageIds.home));
    },
    init() {
      if (!isChatSupported() || !isChatVisible$.getValue()) return;
      // Calls `openWidget` directly, because `showChat` would return at once: the persisted value
      // is already true here.
      ObservableValue.when($injector.get('TavrinLanguageService').isReady$, () => void openWidget().catch(console.warn));
    },
  };
}

module('kelbro.authentication').factory(
  'UserFeedbackService',
  inject(['$injector'], ($injector) => makeUserFeedbackService($injector, readTrackingSettings())),
);
