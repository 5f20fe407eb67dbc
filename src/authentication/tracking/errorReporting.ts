import { loadScript } from '../../binding/utils/loadScript';
import { type Injector, inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { readTrackingSettings } from './settings';

interface ErrorReport {
  url: string;
  environment: { originalUrl: string };
}

/** The interface that the agent's script must provide as `window.errorAgent`. */
export interface ErrorAgent {
  /** `onError` is called before each report. The report is only sent if it returns true. */
  install(options: { token: string; application: string; version: string; onError(report: ErrorReport): boolean }): void;
  configure(options: { userId: string }): void;
}

/** For each router state, the URL parameter that would allow a reader of the report to act as the user. */
const secretParameters: Record<string, string> = {
  verifyEmail: 'hash',
  passwordresetFinish: 'hash',
  organizationInvite: 'hash',
  organizationAcquisition: 'hash',
  register: 'hash',
  login: 'token',
};

export function installErrorAgent($injector: Injector, agent: ErrorAgent, token: string) {
  const { environment, version } = $injector.get('globals');
  const urls = $injector.get('TavrinUrlService');
  function redact(url: string) {
    const state = urls.getStateFromUrl({ url });
    const secret = state && secretParameters[state.name];
    return secret && state.params?.[secret] ? urls.getAbsolutePathOfState(state.name, { ...state.params, [secret]: 'redacted' }) : url;
  }

  agent.install({
    token,
    application: environment,
    version,
    onError(report) {
      report.url = redact(report.url);
      report.environment.originalUrl = redact(report.environment.originalUrl);
      return true;
    },
  });
  $injector.get('AuthenticationService').currentUser$.stream((user, formerUser) => {
    if (!user || user.id !== formerUser?.id) agent.configure({ userId: user ? String(user.id) : '' });
  });
}

runBlock(
  'kelbro.authentication',
  'errorReporting',
  inject(['$injector'], ($injector) => {
    const { scriptUrl, token } = readTrackingSettings().errorAgent;
    if (!scriptUrl || !token || !$injector.get('TavrinUserTrackingService').isErrorTrackingEnabled) return;
    loadScript(scriptUrl).then(
      () => {
        const { errorAgent } = window as { errorAgent?: ErrorAgent };
        if (errorAgent) installErrorAgent($injector, errorAgent, token);
      },
      // Ignore a failure, because content blockers often block the script, and the client works without it.
      () => {},
    );
  }),
);
