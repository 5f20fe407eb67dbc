import type { TransitionPromise } from '@uirouter/angularjs';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { FilterTree, List, Workspace } from '../../shared/records';
import type { DockSettingsMap } from '../../ui/contracts';

/** The parameters that many states have in common. */
export interface StateParameters {
  listShortId?: string;
  listName?: string;
  entryAllId?: string | number;
  entryName?: string;
  workspaceShortId?: string;
  /** The short id of a view. */
  v?: string | null;
  filter?: ListTarget['filter'];
  [name: string]: unknown;
}

/** A screen of the client: a router state with its parameters. */
export interface StateRef {
  name: string;
  params: StateParameters;
}

export interface ParsedUrl {
  url: string;
  /** Includes the colon. Missing parts are empty texts. */
  protocol: string;
  host: string;
  hostname: string;
  port: string;
  pathname: string;
  search: string;
  params: Record<string, string>;
  /** Does not include the "#". */
  hash: string;
}

/** The properties of an edition that links need. */
interface EditionHost {
  type: string;
  subdomain: string;
}

interface LinkOptions {
  /** Passed to the router. */
  options?: Record<string, unknown>;
  absolute?: boolean;
}

export interface ListTarget {
  /** Defaults to the current list. */
  listShortId?: string;
  listName?: string | null;
  /** If false, opens the list's default view, even from within the same list. */
  includeView?: boolean;
  viewShortId?: string | null;
  /** Passed to the list page, but not part of the URL. */
  filter?: FilterTree | Record<string, unknown>;
}

export interface EntryTarget {
  listShortId?: string;
  /** A short id, id or uuid. Defaults to the current entry. */
  entryAllId?: string | number;
  entryName?: string | null;
  viewShortId?: string | null;
  includeView?: boolean;
  /** Opens the entry on top of the current page if that is supported. */
  relativeToCurrentState?: boolean;
}

export interface WorkspaceTarget {
  workspaceShortId: string;
}

export interface LinkPatternOptions {
  httpOnly?: boolean;
  allowLocalhost?: boolean;
  allowIps?: boolean;
}

export interface MailOptions {
  email?: string;
  subject?: string;
  body?: string;
}

interface PublicTarget {
  listShortId: string;
  listName?: string | null;
  viewShortId?: string | null;
}

/** Builds, parses and opens all URLs. */
export interface TavrinUrlService {
  // URLs on the server and static files
  getAbsolutePath(path: string): string;
  fileUrl(file: { listId?: number | string | null; fileId: number | string; relative?: boolean }): string;
  getStaticPath(path: string): string;
  getStaticStylePath(path: string): string;
  getAppIconPath(type: string): string;
  getCurrentAppIconPath(): string;
  getAppIconWithBackgroundPath(type: string): string;
  getCurrentAppIconWithBackgroundPath(): string;

  // editions
  getCurrentAppHostname(): string;
  getBaseHostname(): string;
  getAppHostname(type: string): string;
  getAppProtocol(type: string): string;
  getCurrentAppProtocol(): string;
  convertToAppUrl(url: string, app: EditionHost): string;

  // public pages
  isPublicSubdomain(): boolean;
  convertToPublicHref(url: string): string;
  convertToNonPublicHref(url: string): string;
  getKeysForDockableDialogsInPublicUrl(): readonly string[];
  reduceToRelevantDockingForPublicListUrl(dockSettings?: DockSettingsMap | null): { dockLeft: string[]; dockRight: string[] };
  getPublicListUrl(target: PublicTarget & { hide?: readonly string[]; dockSettings?: DockSettingsMap | null }): string;
  getPublicFormUrl(target: PublicTarget): string;
  readonly marketingPageIds: Readonly<Record<string, string | number>>;
  getAbsoluteMarketingPath(pageId: string | number): string;
  goToBookDemoMarketingPage(): void;
  /** An empty text if there is no such article. */
  getWikiHelpUrl(): string;
  getUserTagsHelpUrl(): string;

  // queries, mail, windows
  stringifyQuery(query: Record<string, unknown>): string;
  createMailLink(mail: MailOptions): string;
  openMail(mail: MailOptions): void;
  openInNewTab(url: string): Window | null;
  openAppUrlInNewTab(url: string): void;

  // reading URLs
  parseUrl(url: string): ParsedUrl | null;
  getResourceIdFromUrl(query: { url: string; resource: string }): string | null;
  normalizeUrl(url: string): string;
  isValidUrl(url: string): boolean;
  isValidEmailDomain(domain: string): boolean;
  getURLRegExpString(options?: LinkPatternOptions): string;
  getURLRegExp(options?: LinkPatternOptions): RegExp;
  getEmailRegExpString(): string;
  getEmailRegExp(): RegExp;
  parseEntryUrl(url: unknown): { listShortId: string; entryAllId: string } | null;
  parseFileUrl(url: unknown): { listId: string; fileId: string } | null;
  isAppUrl(url: string): boolean;
  isInAppUrl(url: string): boolean;

  // screens of the client
  readonly state$: ReadOnlyObservableValue<StateRef>;
  awaitCurrentStateTransition(): angular.IPromise<null>;
  runAfterCurrentStateTransition(run: () => unknown): void;
  getListState(target: ListTarget): StateRef;
  goToListState(target: ListTarget & LinkOptions): TransitionPromise;
  getListHref(target: ListTarget & LinkOptions): string;
  getViewState(target: ListTarget): StateRef;
  goToViewState(target: ListTarget & LinkOptions): TransitionPromise;
  getViewHref(target: ListTarget & LinkOptions): string;
  getEntryStateName(): string;
  /** Whether an entry is open. It is not if Escape is just closing it. */
  isEntryOpen(): boolean;
  getEntryState(target: EntryTarget): StateRef;
  goToEntryState(target: EntryTarget & LinkOptions): TransitionPromise;
  getEntryHref(target: EntryTarget & LinkOptions): string;
  getWorkspaceState(target: WorkspaceTarget): StateRef;
  goToWorkspaceState(target: WorkspaceTarget & LinkOptions): TransitionPromise;
  getWorkspaceHref(target: WorkspaceTarget & LinkOptions): string;
  getAbsolutePathOfState(name: string, params?: Record<string, unknown>, options?: Record<string, unknown>): string;
  getStateFromUrl(query: { url: string }): StateRef | null;

  // opening links
  openUrlInCurrentTab(url: string): void;
  openInAppUrl(url: string): void;
  openInApp(url: string, app: EditionHost): unknown;
  openApp(app: EditionHost): unknown;
  openListInApp(target: { list: List; app: EditionHost }): unknown;
  openWorkspaceInApp(target: { workspace: Workspace; app: EditionHost }): unknown;
  getAttributesForLink(link: { url: string }): { href: string; target?: '_blank' };
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinUrlService: TavrinUrlService;
  }
}
