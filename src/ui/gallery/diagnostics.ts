/*
 * Registers three dialogs for developers on tavrin.debug: the state of the connection with failed
 * synchronizations and a request log, the first words of the app's routes, and a searchable list
 * of the icon font. Each factory returns a function that creates the dialog, so a controller gets
 * its own observables for its dialog. The connection dialog combines events with a snapshot
 * fetched once, the routes are computed once from the registered states, and the icons are read
 * from the SVG font at the start.
 */
import type { StateDeclaration } from '@uirouter/angularjs';
import { sortBy, uniq } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { uniqueId } from '../../binding/utils/uniqueId';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import { errorOf } from '../../shared/utils/errorOf';

/**
 * Keyed by the id of a list or workspace. An entry can be undefined, so readers have to check it
 * before they look for an error.
 */
type Synchronizations = Record<number, { error?: unknown } | undefined>;

const connectionController = inject(['$scope', '$window', 'TavrinStore'], ($scope, $window, TavrinStore) => {
  const connection$ = ObservableValue(TavrinStore.getConnection());
  const log$ = ObservableValue<{ id: string; text: string; type: 'info' | 'error' }[]>([]);
  const ofLists$ = ObservableValue<Synchronizations>({});
  const ofWorkspaces$ = ObservableValue<Synchronizations>({});
  // Puts the newest entry first and sets a new array instead of changing the old one. The id keeps
  // entries with equal text apart.
  const log = (text: string, type: 'info' | 'error' = 'info') => log$.setValue([{ id: uniqueId(), text, type }, ...log$.getValue()]);
  const clock = (time: number) => moment(time).format('HH:mm:ss::SS');
  // Keeps just the records with an error: for 'List', { 7: { error }, 8: undefined } gives one
  // entry with the title "List 7".
  const failedOf = (kind: string, records: Synchronizations) =>
    Object.entries(records).flatMap(([id, record]) => (record?.error ? [{ title: `${kind} ${id}`, record }] : []));
  // Counts over the life of the dialog, so that the log lines of requests that overlap can be
  // matched by their number.
  let requestCount = 0;

  expose($scope, {
    connection$,
    log$,
    failedSynchronizations$: computed($scope, [ofLists$, ofWorkspaces$], (lists, workspaces) => [
      ...failedOf('List', lists),
      ...failedOf('Workspace', workspaces),
    ]),
    showRecord: (record: object) => $window.alert(JSON.stringify(record, null, 2)),
    async sendRequest() {
      const [number, start] = [++requestCount, Date.now()];
      log(`Started request ${number} at ${clock(start)}`);
      try {
        // The result is not used: the call serves to see whether a request succeeds and how long
        // it takes.
        await TavrinStore.currentUser().loadNewsletterStatus();
        log(`Success! ${number}`);
      } catch (error) {
        log(`Error ${number}: ${errorOf(error)?.message}`, 'error');
      }
      // Reached after a failure too, since the catch block only logs. A request from 1000 to 1250
      // is reported with 250 milliseconds in both cases.
      const end = Date.now();
      log(`Completed request ${number} at ${clock(end)}. The request took ${end - start} milliseconds in total`);
    },
  });

  // Subscribes before the snapshots below are requested, so that a change during the request is
  // not missed. Each event replaces the entry of one id and keeps the others.
  onScopeEnd(
    $scope,
    TavrinStore.onConnectionChanged((connection) => connection$.setValue(connection)),
    TavrinStore.onListSynchronizationChanged(({ listId, synchronization }) =>
      ofLists$.setValue({ ...ofLists$.getValue(), [listId]: synchronization }),
    ),
    TavrinStore.onWorkspaceSynchronizationChanged(({ workspaceId, synchronization }) =>
      ofWorkspaces$.setValue({ ...ofWorkspaces$.getValue(), [workspaceId]: synchronization }),
    ),
  );
  // events that were received in the meantime are newer
  void TavrinStore.getActiveListSynchronizations().then((all) => ofLists$.setValue({ ...all, ...ofLists$.getValue() }));
  void TavrinStore.getActiveWorkspaceSynchronizations().then((all) => ofWorkspaces$.setValue({ ...all, ...ofWorkspaces$.getValue() }));
});

/**
 * First words of paths that are left out of the list that can be copied.
 */
const notDeepLinks = ['', 'authorize', 'browser-not-supported', 'desktop-app-landing-page', 'desktop-app-features', 'msteams'];

/** Returns the URL pattern of a state, including those of its parents. */
const fullPathOf = (state: StateDeclaration) =>
  state
    .$$state?.()
    .path.slice(1)
    .map(({ self }) => self.url ?? '')
    .join('') ?? '';

const routesController = inject(['$scope', '$state', 'globals', 'utils'], ($scope, $state, { appType }, utils) => {
  const words = $state.get().flatMap((state) => {
    // Takes the first segment, which must end at a slash, a question mark or the end: "/lists/:id"
    // gives "lists". A path that starts with a parameter, such as "/:id", does not match and is
    // logged instead of listed.
    const word = /^\/([\w-]*)(?=$|[/?])/.exec(fullPathOf(state))?.[1];
    if (typeof word !== 'string') console.log('invalid state:', state);
    return typeof word === 'string' ? [word] : [];
  });
  // Several states can share a first word, hence uniq. Shorter words come first, and words of
  // equal length are in alphabetical order regardless of case.
  const paths = sortBy(uniq(words.filter((word) => !notDeepLinks.includes(word))), ['length', (word) => word.toLowerCase()]);
  expose($scope, {
    paths,
    isOpen$: ObservableValue(false),
    // The paths are wrapped in an object under the app type, so that the copied JSON tells which
    // app it belongs to.
    copy: () => utils.copyToClipboardWithToast(JSON.stringify({ [appType]: paths })),
  });
});

interface Icon {
  name: string;
  className: string;
}

const iconsController = inject(
  ['$http', '$scope', 'TavrinUrlService', 'ToastService', 'utils'],
  ($http, $scope, TavrinUrlService, ToastService, utils) => {
    const all$ = ObservableValue<Icon[]>([]);
    const query$ = ObservableValue('');
    const loading$ = ObservableValue(true);

    // Handles its own errors by showing a toast, which is why the caller can ignore the promise.
    async function load() {
      try {
        const { data: font } = await $http.get<Document | null>(TavrinUrlService.getStaticPath('/fonts/tavrin.svg'), {
          responseType: 'document',
        });
        // A browser returns null for the response type "document" if it cannot parse the body.
        if (!font) throw new Error('Could not parse response');
        // An HTML page would be parsed as well and, having no glyphs, would show up as an empty
        // list without an error.
        if (!font.contentType.startsWith('image/svg')) throw new Error(`Unexpected content type: ${font.contentType}`);
        const names = [...font.querySelectorAll('glyph')].map((glyph) => glyph.getAttribute('glyph-name') ?? '');
        all$.setValue(names.map((name) => ({ name, className: `tvi tvi-${name}` })));
      } catch (error) {
        ToastService.create({ type: 'error', title: 'Error loading icons', message: errorOf(error)?.message, showOkayButton: true });
      }
      // Stands after the catch block so that the loading state ends on failure too; all$ is then
      // still empty.
      loading$.setValue(false);
    }

    expose($scope, {
      query$,
      loading$,
      icons$: computed($scope, [all$, query$], (all, query) => all.filter(({ name }) => name.includes(query.trim().toLowerCase()))),
      // Copies the class names, for example "tvi tvi-add" for the icon "add", while the toast
      // shows the plain name.
      copy: ({ name, className }: Icon) =>
        utils.copyToClipboard(className).then(
          () => ToastService.create({ type: 'success', message: `Copied icon "${name}" to clipboard`, timeout: 25_000 }),
          () => ToastService.create({ type: 'error', message: `Copying icon "${name}" failed.`, showOkayButton: true }),
        ),
    });
    void load();
  },
);

lazyModule('tavrin.debug')
  .factory(
    'DebugConnectionDialog',
    inject(
      ['TavrinUiDialogService'],
      ({ createDialog }) =>
        () =>
          createDialog({ title: 'Connection', templateUrl: '/templates/debug/connection-dialog', controller: connectionController }),
    ),
  )
  .factory(
    'DebugRoutesDialog',
    inject(
      ['TavrinUiDialogService'],
      ({ createDialog }) =>
        () =>
          createDialog({ title: 'Tavrin Routes', templateUrl: '/templates/debug/routes-dialog', controller: routesController }),
    ),
  )
  .factory(
    'DebugTavrinIconsDialog',
    inject(
      ['TavrinUiDialogService'],
      ({ createDialog }) =>
        () =>
          createDialog({ title: 'Tavrin Icons', templateUrl: '/templates/debug/icons-dialog', controller: iconsController }),
    ),
  );
