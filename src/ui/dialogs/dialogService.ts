/*
 * Creates, tracks and closes dialogs. Opening checks the options, resolves the dependencies, turns
 * the same options object into the dialog's config with a promise, and hands that config to a
 * container, which is found by key, recycled or newly compiled. The list of open containers is the
 * shared state: containers register themselves in it, and lookups, cancelling and the handling of
 * Back depend on it. Configs are compared by identity, so a flag such as isClosed that is set on
 * one is also seen by the steps that are still waiting with it.
 */
import { once, pickBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { unlessLeft } from '../../binding/utils/unlessLeft';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { secondPart } from '../../framework/secondPart';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { formDraftKey, lostTextsPrefix } from '../../shared/constants/texts';
import type { DialogConfig, DialogHandle, DialogOptions, OpenDialogContainer, TavrinUiDialogService } from '../contracts';
import { checkOptions, dockModes, modes } from './dialogOptions';
import { makeDockSettings } from './dockSettings';

/**
 * How long after a modal dialog has opened a similar one is refused, unless a key or pointer press
 * ends this earlier.
 */
const doubleClickMilliseconds = 500;

/** Only a listener that was added before that of AngularJS can hide an event from the router. */
let onPopState: ((event: PopStateEvent) => void) | undefined;
// Registered when the module loads, although the handler arrives later through a lazy import.
// Until then the event passes without effect.
window.addEventListener('popstate', (event) => onPopState?.(event));

/**
 * Drops undefined values, which would otherwise overwrite earlier ones when spread: defaults with
 * the mode 'modal' and options with the mode undefined give 'modal'. A value of null is kept and
 * does overwrite.
 */
const given = (options?: object) => pickBy(options, (value) => value !== undefined) as DialogOptions;

/** The default close handler: submitting resolves without a value, cancelling rejects. */
const defaultCloseHandler: DialogConfig['closeHandler'] = ({ isSubmit, resolve, reject }) => (isSubmit ? resolve(null) : reject());

module('tavrin.ui').factory(
  'TavrinUiDialogService',
  inject(
    ['$compile', '$injector', '$q', '$rootScope', 'LocalStorageService', 'appConfig', 'tavrinIsInsideAnIframe', 'tavrinIsOnMobilePhone'],
    (
      $compile,
      $injector,
      $q,
      $rootScope,
      LocalStorageService,
      appConfig,
      tavrinIsInsideAnIframe,
      tavrinIsOnMobilePhone,
    ): TavrinUiDialogService => {
      // In order of registration, so the newest container is last. The array is replaced and not
      // changed in place.
      const openDialogContainers$ = ObservableValue<readonly OpenDialogContainer[]>([]);
      // Since once keeps the first promise, a failed import is logged and not tried again.
      const followBack = once(() =>
        import('./browserBack/browserBack').then(({ closeDialogsOnBack }) => {
          onPopState = closeDialogsOnBack({ $injector, openDialogContainers$ });
        }, console.info),
      );
      // on phones, Back also ends modes of the page
      const hasUnsaved = LocalStorageService.getKeys().some((key) => key.endsWith(formDraftKey) || key.startsWith(lostTextsPrefix));
      // Back must work at once on mobile devices and where unsaved texts are stored. Otherwise the
      // code is loaded when the first container registers.
      if ($injector.get('tavrinIsOnMobile') || hasUnsaved) void followBack();
      else openDialogContainers$.onChange(followBack);
      let lastId = 0;
      const makeId = () => {
        lastId += 1;
        return `tavrin-dialog-${lastId}`;
      };

      /** Skips containers that are closing, because a dialog added to them would close with them. */
      const findContainer = (key: 'containerKey' | 'recyclableAs', value: string | undefined) =>
        value === undefined
          ? undefined
          : openDialogContainers$.getValue().find((container) => container[key] === value && !container.controller.isLeaving());

      /**
       * Resolves a single dependency: a string is the name of a service, and a function is called with its injected services. Any
       * other value is used unchanged.
       */
      function resolveValue(value: unknown) {
        if (typeof value === 'string') return $injector.get(value as 'utils');
        // An array that ends with a function is the AngularJS notation for injection, such as
        // ['$q', ($q) => ...]. An array such as [1, 2] is a plain value.
        const isFunction = typeof value === 'function' || (Array.isArray(value) && typeof value.at(-1) === 'function');
        return isFunction ? $injector.invoke(value) : value;
      }
      const resolveAll = async (values: Record<string, unknown>) => {
        const names = Object.keys(values);
        // All values are requested together, and one failure rejects the whole set. The results
        // keep the order of the names, so the index connects the two.
        const results = await $q.all(names.map((name) => resolveValue(values[name])));
        return Object.fromEntries(names.map((name, index) => [name, results[index]]));
      };

      let linkContainer: ReturnType<typeof $compile> | undefined;
      /** The container finds its position in the page itself. */
      function createContainer(dialogConfig: DialogConfig) {
        linkContainer ??= $compile('<tavrin-ui-dialog dialog-config="dialogConfig"></tavrin-ui-dialog>');
        // Passing a function as the second argument makes AngularJS link a clone, so the template
        // is compiled once and can serve many containers.
        linkContainer(Object.assign($rootScope.$new(), { dialogConfig }), angular.noop);
      }

      /** Dialogs that a container has accepted. The container closes them, even while it is closing itself and can no longer be found. */
      const placed = new WeakSet<DialogConfig>();
      async function place(config: DialogConfig): Promise<void> {
        // Checked at each attempt, because the dialog can be cancelled while a container is
        // deciding about it.
        if (config.isClosed) return;
        const container = findContainer('containerKey', config.containerKey);
        if (container) {
          const isTaken = await container.controller.handleAdditionalDialog(config);
          // A container may refuse the dialog. The search then starts again, and finds another
          // container or ends with a new one.
          if (isTaken) placed.add(config);
          else await place(config);
          return;
        }
        // Marked before the container gets it: from here on, cancel leaves the dialog to its
        // container and no longer rejects the promise itself.
        placed.add(config);
        const recyclable = findContainer('recyclableAs', config.recyclableAs);
        if (recyclable) recyclable.controller.recycleDialogController(config);
        else createContainer(config);
      }

      async function followSubjectOf(config: DialogConfig) {
        const { followSubject } = await import('./dialogSubject');
        // The dialog may have closed during the import, and then nothing would need to be
        // followed.
        if (config.isClosed) return;
        const { recordRemoved, removedByUser } = reasonsToCloseDialog;
        const stop = followSubject($injector, config, () => {
          // Looked up when the record disappears, not when following starts, since the config may
          // not have reached a container by then.
          const container = openDialogContainers$.getValue().find(({ controller }) => controller.allDialogs$.getValue().includes(config));
          void container?.controller.cancelDialog(config, config.isRemovedByUser ? removedByUser : recordRemoved);
        });
        // Stops on both outcomes, so that no subscription outlives the dialog.
        config.deferred.promise.then(stop, stop);
      }

      async function loadDependencies({ isForFirstScreen, resolve }: ReturnType<typeof checkOptions>) {
        // Dialogs for the first screen do not wait for the second part. For the others, services
        // are looked up after it has arrived or failed.
        const others = isForFirstScreen ? null : secondPart($injector);
        // alerts are shown even if this fails
        if (others) await others.catch(() => {});
        return resolveAll(resolve);
      }

      async function show<Result>(options: ReturnType<typeof checkOptions>, { canBeLeft = false } = {}) {
        const loading = loadDependencies(options);
        const resolveResults = await (canBeLeft ? unlessLeft({ $q, $rootScope }, loading) : loading);
        const deferred = $q.defer<Result>();
        // The same object under another type, not a copy. The handle keeps it as latest, and can
        // therefore cancel it during loading.
        const config = options as DialogOptions as DialogConfig;
        // During the wait, the handle may have been cancelled or the toggle may have gone. Nothing
        // has been shown yet, so throwing is enough.
        if (config.isClosed || options.isWithdrawn()) throw reasonsToCloseDialog.toggleButtonDestroyed;
        Object.assign(config, { resolveResults, id: makeId(), deferred, isClosed: false, closeHandler: defaultCloseHandler });
        const onClosed = () => {
          config.isClosed = true;
          options.onToggle({ isOpen: false });
        };
        // Runs for resolving and rejecting alike, so a toggle that was told of the opening is also
        // told of the end.
        deferred.promise.then(onClosed, onClosed);
        if (config.about) followSubjectOf(config).catch(console.info);
        // Not awaited, since the caller gets the promise of the result and not of the placing. A
        // failure rejects that promise, which also runs onClosed.
        place(config).catch((error) => {
          console.error(error);
          deferred.reject(error);
        });
        options.onToggle({ isOpen: true });
        return deferred.promise;
      }

      /** The templates and titles of the modal dialogs that are not visible yet. */
      const appearing = new Set<string>();
      /** Keeps a second click on the button from opening the dialog twice while its dependencies are still loading. */
      function showOnce<Result>(options: ReturnType<typeof checkOptions>, isPage: boolean): angular.IPromise<Result> {
        const { mode, templateUrl, title, onToggle } = options;
        // Pages for a container, other modes and inline templates are not guarded. Wrapping in $q
        // makes callbacks run in a digest.
        if (isPage || mode !== modes.modal || !templateUrl) return $q.resolve(show<Result>(options));
        // The title is included, so one template can appear twice at a time under different
        // titles.
        const name = `${templateUrl} ${title}`;
        if (appearing.has(name)) return $q.reject(reasonsToCloseDialog.toggleButtonClicked);
        appearing.add(name);
        const appeared = new AbortController();
        function end() {
          appearing.delete(name);
          appeared.abort();
        }
        // Wraps the caller's onToggle, because show reports through it that the dialog has opened.
        // The caller is still informed afterwards.
        Object.assign(options, {
          onToggle(state: { isOpen: boolean }) {
            if (state.isOpen) {
              setTimeout(end, doubleClickMilliseconds);
              // if the user is already using the dialog, they may open a similar one, such as the next step
              for (const type of ['keydown', 'pointerdown']) addEventListener(type, end, { capture: true, signal: appeared.signal });
            }
            onToggle(state);
          },
        });
        // Also frees the name if loading fails and onToggle is never called; otherwise the dialog
        // could not be opened again.
        return $q.resolve(show<Result>(options, { canBeLeft: options.isForm })).finally(end);
      }

      function createDialog<Result>(defaults?: DialogOptions): DialogHandle<Result> {
        // The config of the last call of open. Submit and cancel act on this one, even if the
        // handle was opened before.
        let latest: DialogConfig | undefined;
        const findOpen = () =>
          openDialogContainers$.getValue().find(({ controller }) => latest && controller.allDialogs$.getValue().includes(latest))
            ?.controller;

        return {
          open(options) {
            // A dialog that joins an open container takes over the mode and position of the
            // container's root dialog.
            const first = findContainer('containerKey', options?.containerKey)?.controller.rootDialog$.getValue();
            const joined = first && { mode: first.mode, toggleElement: first.toggleElement, inlineContainer: first.inlineContainer };
            // Later spreads win: with 'modal' in the defaults, 'overlay' in the options and
            // 'dropdown' in the container, the mode is 'dropdown'.
            const checked = checkOptions({ ...given(defaults), ...given(options), ...given(joined) }, makeId);
            latest = checked as DialogOptions as DialogConfig;

            if (checked.toggleElement && (checked.toggleElement as ArrayLike<Element>).length === 0) {
              console.error('TavrinUiDialogService.createDialog: toggleElement could not be found.', checked);
              return $q.reject(new Error('toggleElement could not be found.'));
            }
            const result = showOnce<Result>(checked, options?.containerKey !== undefined);
            // closing a dialog is not an error, even if no caller handles the result
            result.catch(angular.noop);
            return result;
          },
          submit: (reason) => void findOpen()?.submitDialog(latest!, reason),
          // Three cases: a container that shows the dialog is asked to cancel it, a dialog that is
          // not placed yet is ended here, and one that is placed but not listed is left to its
          // container.
          cancel(reason) {
            const container = findOpen();
            if (container) void container.cancelDialog(latest!, reason);
            else if (latest && !placed.has(latest)) {
              // it may still be waiting for its dependencies, and must not be shown any more
              latest.isClosed = true;
              // There is no deferred while the dependencies are loading. In that case show notices
              // isClosed and throws.
              latest.deferred?.reject(reason);
            }
          },
        };
      }

      return {
        modes,
        dockModes,
        openDialogContainers$: openDialogContainers$.readOnly(),
        createDialog,

        // Fills in the passed object itself. Values that the caller has set are kept, including
        // false and an empty array.
        createContextMenu(defaults) {
          defaults.showHeader ??= false;
          defaults.dialogClassNames ??= ['tavrin-ui-dialog--context-menu'];
          return createDialog(defaults);
        },

        registerDialogContainerController(container) {
          openDialogContainers$.setValue([...openDialogContainers$.getValue(), container]);
          return () => openDialogContainers$.setValue(openDialogContainers$.getValue().filter(({ id }) => id !== container.id));
        },

        // Inline containers are part of the page and do not count: among overlay, modal and
        // inline, in this order, the modal one is on top.
        isDialogContainerOnTopOfTheStack: (controller) =>
          openDialogContainers$.getValue().findLast((container) => container.controller.mode$.getValue() !== modes.inline)?.controller ===
          controller,

        // Does nothing if no container has the key, or if it is docked and closeWhenDocked is
        // false.
        closeDialogByContainerKey({ containerKey, closeWhenDocked = true }) {
          const controller = findContainer('containerKey', containerKey)?.controller;
          const first = controller?.rootDialog$.getValue();
          if (!controller || !first || (!closeWhenDocked && controller.docked$.getValue())) return;
          void controller.cancelDialog(first, 'TavrinUiDialogService.closeDialogByContainerKey');
        },

        isThereEnoughSpaceForMasterAndDetails() {
          const { width, height } = $injector.get('DimensionsService').app$.getValue();
          // Both limits are exclusive: 651 by 501 is enough, 650 by 501 is not.
          return width > 650 && height > 500;
        },

        ...makeDockSettings({
          storage: LocalStorageService,
          defaults: appConfig.get('TavrinUiDialogService.defaultDockSettings'),
          normalize: appConfig.get('TavrinUiDialogService.dockSettingsMiddleware'),
          isOnPhone: tavrinIsOnMobilePhone,
          isInsideAFrame: tavrinIsInsideAnIframe,
          getOpenContainers: () => openDialogContainers$.getValue(),
          // The service is looked up at the time of the call, not when this factory runs.
          triggerResize: () => $injector.get('TavrinGlobalEventService').triggerResize(),
        }),
      };
    },
  ),
);
