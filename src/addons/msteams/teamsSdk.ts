import { loadScript } from '../../binding/utils/loadScript';
import { readBuildSetting } from '../../shared/readBuildSetting';
import type { TeamsContext, TeamsPageConfig } from '../contracts';

interface SaveEvent {
  notifySuccess(): void;
  notifyFailure(reason: unknown): void;
}

/** The parts of the Microsoft Teams client SDK that we use. */
export interface TeamsSdk {
  app: { initialize(): Promise<unknown>; getContext(): Promise<TeamsContext> };
  pages: {
    getConfig(): Promise<TeamsPageConfig | null | undefined>;
    config: {
      setConfig(config: TeamsPageConfig): Promise<unknown>;
      registerOnSaveHandler(handler: (event: SaveEvent) => void): unknown;
      setValidityState(isValid: boolean): unknown;
    };
  };
  authentication: {
    authenticate(parameters: { url: string }): Promise<{ token?: string } | undefined>;
    notifySuccess(result: object, callbackUrl?: string): unknown;
    notifyFailure(reason: unknown, callbackUrl?: string): unknown;
  };
}

/** Restricts the script to a known version with a matching hash, because a script from another origin gets full access to the page. */
export function getScriptAttributes(url: string, integrity: string): Record<string, string> {
  const { origin, pathname } = new URL(url, location.origin);
  if (origin === location.origin) return {};
  if (!integrity || !/[/@]2\.8\.0\//.test(pathname))
    throw new Error('A Microsoft Teams SDK from another origin needs version 2.8.0 and an integrity hash.');
  return { integrity, crossorigin: 'anonymous' };
}

export async function loadTeamsSdk(): Promise<TeamsSdk> {
  const url = readBuildSetting('VITE_TEAMS_SDK_URL') || '/stand-ins/teams/sdk.js';
  await loadScript(url, { attributes: getScriptAttributes(url, readBuildSetting('VITE_TEAMS_SDK_INTEGRITY')) });
  const sdk = (window as { microsoftTeams?: TeamsSdk }).microsoftTeams;
  if (!sdk) throw new Error('Microsoft Teams SDK is not loaded.');
  await sdk.app.initialize();
  return sdk;
}
