import type { StateRule, UIRouter } from '@uirouter/angularjs';
import { pick, pickBy } from 'lodash-es';
import type { Globals } from '../../binding/contracts/globals';
import { ObservableValue } from '../../binding/observableValue';
import type { TavrinDesktopService } from '../../files/contracts';
import type { TypedStateService } from '../../framework/states';
import type { AppType } from '../../shared/records';
import { isSafeLink } from '../../shared/urls';
import { unescapeHtml } from '../../shared/utils/html';
import { normalizeStringForLink } from '../../shared/utils/text';
import type { EntryTarget, ListTarget, StateParameters, StateRef, TavrinUrlService, WorkspaceTarget } from '../contracts';
import type { AppUrls } from './appUrls';
import { parseUrlOrNull } from './parseUrl';

const listState = 'list';
const entryState = 'list.entry';

/** Parameters that control how a page is presented. Links within the page keep them. */
const carriedParameters = ['hide', 'dockLeft', 'dockRight', 'iframesource'];

type States = Pick<
  TavrinUrlService,
  | 'state$'
  | 'awaitCurrentStateTransition'
  | 'runAfterCurrentStateTransition'
  | 'getListState'
  | 'goToListState'
  | 'getListHref'
  | 'getViewState'
  | 'goToViewState'
  | 'getViewHref'
  | 'getEntryStateName'
  | 'isEntryOpen'
  | 'getEntryState'
  | 'goToEntryState'
  | 'getEntryHref'
  | 'getWorkspaceState'
  | 'goToWorkspaceState'
  | 'getWorkspaceHref'
  | 'getAbsolutePathOfState'
  | 'getStateFromUrl'
  | 'openUrlInCurrentTab'
  | 'openInAppUrl'
  | 'openInApp'
  | 'openApp'
  | 'openListInApp'
  | 'openWorkspaceInApp'
  | 'getAttributesForLink'
>;

interface Options {
  globals: Globals;
  appUrls: AppUrls;
  $q: angular.IQService;
  $rootScope: angular.IRootScopeService;
  $location: angular.ILocationService;
  $state: TypedStateService;
  $uiRouter: UIRouter;
  getDesktopService: () => TavrinDesktopService;
}

/** Builds the client's states and URLs, and navigates to them. */
export function makeStates(options: Options): States {
  const { globals, appUrls, $q, $rootScope, $location, $state, $uiRouter } = options;

  const state$ = ObservableValue<StateRef>({ name: $state.current.name ?? '', params: { ...$state.params } });
  $uiRouter.transitionService.onSuccess({}, (transition) => {
    state$.setValue({ name: transition.to().name ?? '', params: { ...transition.params() } });
  });
  const firstState = $q<void>((resolve) => {
    ObservableValue.when(
      state$,
      ({ name }: StateRef) => name,
      () => resolve(),
    );
  });

  const current = () => state$.getValue().params;
  const withCarried = (params: StateParameters): StateParameters => ({
    v: null,
    ...pickBy(pick(current(), carriedParameters), (value) => value !== undefined),
    ...params,
  });
  /** Returns a parameter, or nothing if it is empty. */
  const named = (key: string, name: string | null | undefined) => (name ? { [key]: name } : {});

  function getViewState({ viewShortId, listShortId, listName, filter }: ListTarget): StateRef {
    const shortId = listShortId || current().listShortId;
    const name = normalizeStringForLink(listName) || (shortId === current().listShortId ? current().listName : '');
    return {
      name: listState,
      params: withCarried({ v: viewShortId || current().v, listShortId: shortId, ...named('listName', name), filter }),
    };
  }

  function getListState(target: ListTarget): StateRef {
    const listShortId = target.listShortId || current().listShortId;
    // keep the current view when the user stays in the same list
    if (target.includeView !== false && listShortId === current().listShortId) return getViewState(target);
    const name = normalizeStringForLink(target.listName);
    return { name: listState, params: withCarried({ listShortId, ...named('listName', name), filter: target.filter }) };
  }

  /** Returns the state that shows an entry on top of the current page, if there is one. */
  function entryStateOverPage(): string | null {
    const { name } = state$.getValue();
    if (name === listState || name.startsWith(`${listState}.`)) return null;
    const candidate = name.endsWith('.entry') ? name : `${name}.entry`;
    return $state.get(candidate) ? candidate : null;
  }

  function getEntryState({ relativeToCurrentState, includeView, ...target }: EntryTarget): StateRef {
    const listShortId = target.listShortId || current().listShortId;
    const entryAllId = target.entryAllId || current().entryAllId;
    const overPage = relativeToCurrentState === true && entryStateOverPage();
    if (overPage) return { name: overPage, params: { listShortId, entryAllId } };

    const isSameList = listShortId === current().listShortId;
    const isSameEntry = isSameList && String(entryAllId) === String(current().entryAllId);
    const v = target.viewShortId || (includeView !== false && isSameList ? current().v : null) || null;
    const name = normalizeStringForLink(unescapeHtml(target.entryName)) || (isSameEntry ? current().entryName : '');
    return { name: entryState, params: withCarried({ v, listShortId, entryAllId, ...named('entryName', name) }) };
  }

  const getWorkspaceState = ({ workspaceShortId }: WorkspaceTarget): StateRef => ({ name: 'workspace', params: { workspaceShortId } });

  const getAbsolutePathOfState: States['getAbsolutePathOfState'] = (name, params, hrefOptions) =>
    // the phone app has its states in the fragment of the URL
    appUrls.getAbsolutePath(($state.href(name, params, hrefOptions) ?? '').replace(globals.isMobileApp ? /^#!?/ : '', ''));

  type LinkOptions = { options?: Record<string, unknown>; absolute?: boolean };
  const goTo =
    <Target>(getState: (target: Target) => StateRef) =>
    (target: Target & LinkOptions) => {
      const { name, params } = getState(target);
      return $state.go(name, params, target.options);
    };
  const hrefOf =
    <Target>(getState: (target: Target) => StateRef) =>
    (target: Target & LinkOptions): string => {
      const { name, params } = getState(target);
      if (target.absolute) return getAbsolutePathOfState(name, params, target.options);
      return $state.href(name, params, target.options) ?? '';
    };
  const getListHref = hrefOf(getListState);

  const blanks = { entryAllId: '0entry0id0', entryName: '0entry0name0' };
  let patterns = { state: state$.getValue(), links: new Map<string, string>() };
  /** A view renders hundreds of links that differ only in the entry, so the router builds the rest of the URL once per page. */
  const getEntryHref: States['getEntryHref'] = (target) => {
    const { entryAllId, entryName, absolute, options: linkOptions, ...place } = target;
    const name = normalizeStringForLink(unescapeHtml(entryName));
    if (!entryAllId || !name || absolute || linkOptions) return hrefOf(getEntryState)(target);
    const state = state$.getValue();
    if (patterns.state !== state) patterns = { state, links: new Map() };
    const key = JSON.stringify(place);
    const pattern = patterns.links.get(key) ?? hrefOf(getEntryState)({ ...place, ...blanks });
    patterns.links.set(key, pattern);
    return pattern
      .replace(blanks.entryAllId, () => encodeURIComponent(entryAllId))
      .replace(blanks.entryName, () => encodeURIComponent(name));
  };
  const getWorkspaceHref = hrefOf(getWorkspaceState);

  const awaitCurrentStateTransition = () =>
    firstState.then(() =>
      $q
        .when($uiRouter.globals.transition?.promise)
        .catch(() => {})
        .then(() => null),
    );

  function getStateFromUrl({ url }: { url: string }): StateRef | null {
    const parsed = parseUrlOrNull(url);
    if (!parsed) return null;
    const found = $uiRouter.urlService.match({ path: parsed.pathname, search: parsed.params, hash: parsed.hash });
    const state = found?.rule.type === 'STATE' && (found.rule as StateRule).state;
    return state ? { name: state.name, params: found.match } : null;
  }

  const openInAppUrl = (url: string) => {
    $location.url(new URL(url, document.baseURI).pathname);
  };

  const openInApp: States['openInApp'] = (url, app) => {
    if (app.type === globals.appType) return openInAppUrl(url);
    const appType = app.type as AppType;
    const desktop = options.getDesktopService();
    if (desktop.isAppInstalled(appType)) return desktop.openUrlInApp({ url, appType });
    return appUrls.openAppUrlInNewTab(appUrls.convertToAppUrl(url, app));
  };

  return {
    state$: state$.readOnly(),
    awaitCurrentStateTransition,
    runAfterCurrentStateTransition(run) {
      awaitCurrentStateTransition()
        .then(run)
        .catch(() => {});
    },

    getListState,
    goToListState: goTo(getListState),
    getListHref,
    getViewState,
    goToViewState: goTo(getViewState),
    getViewHref: hrefOf(getViewState),
    getEntryStateName: () => entryState,
    isEntryOpen() {
      const { current, transition } = $uiRouter.globals;
      return current.name === entryState && (transition?.to() ?? current).name === entryState;
    },
    getEntryState,
    goToEntryState: goTo(getEntryState),
    getEntryHref,
    getWorkspaceState,
    goToWorkspaceState: goTo(getWorkspaceState),
    getWorkspaceHref,
    getAbsolutePathOfState,
    getStateFromUrl,

    openUrlInCurrentTab(url) {
      $rootScope.$applyAsync(() => $location.url(url));
    },
    openInAppUrl,
    openInApp,
    openApp: (app) => openInApp(globals.serverUrl, app),
    openListInApp: ({ list, app }) =>
      openInApp(getListHref({ listShortId: list.shortId, listName: list.name, includeView: false, absolute: true }), app),
    openWorkspaceInApp: ({ workspace, app }) => openInApp(getWorkspaceHref({ workspaceShortId: workspace.shortId, absolute: true }), app),

    getAttributesForLink({ url }) {
      if (url.startsWith('mailto:')) return { href: url };
      // links in users' texts can have any scheme, including those that would run a script
      if (!isSafeLink(url)) return { href: 'about:blank', target: '_blank' };
      if (!appUrls.isInAppUrl(url)) return { href: url, target: '_blank' };
      if (!globals.isMobileApp) return { href: url };
      const state = getStateFromUrl({ url });
      return state ? { href: $state.href(state.name, state.params) ?? '' } : { href: url, target: '_blank' };
    },
  };
}
