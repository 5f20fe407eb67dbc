import { holdTextForDialog } from '../../binding/keys/typedTooEarly';
import { getFocused } from '../../binding/utils/focus';
import { unlessLeft } from '../../binding/utils/unlessLeft';
import { type Injectables, inject } from '../../framework/injectables';
import { lazyModules } from '../../framework/lazyModules';
import { activateLazyModule, module } from '../../framework/modules';
import { secondPart } from '../../framework/secondPart';
import type { DialogHandle } from '../../ui/contracts';
import type { TavrinLazyLoad } from '../contracts';
import { loadFilesIntoDocument } from './loadIntoDocument';
import { moduleLoadOrder } from './loadOrder';

module('tavrin.lazyLoad').factory(
  'tavrinLazyLoad',
  inject(
    ['$injector', '$q', '$rootScope', 'globals', 'TavrinErrorCodes', 'TavrinLazyModules'],
    ($injector, $q, $rootScope, globals, TavrinErrorCodes, TavrinLazyModules): TavrinLazyLoad => {
      const rows = new Map(lazyModules.map((row) => [row.name, row]));
      // modules of other editions are treated like unknown names
      const ofEdition = new Map(
        TavrinLazyModules.modules.filter(({ appTypes }) => appTypes?.includes(globals.appType) ?? true).map((row) => [row.name, row]),
      );
      const orderOf = (names: readonly string[]) => moduleLoadOrder(names, (name) => ofEdition.get(name));

      async function loadAndInject<Name extends keyof Injectables>(names: readonly string[], namesToInject: readonly Name[]) {
        const others = names.every((name) => rows.get(name)?.isForFirstScreen) ? null : secondPart($injector);
        if (others) await others;
        await Promise.all(names.map((name) => rows.get(name)?.load(namesToInject)));
        // also activate the dialogs that the module injects or uses, because they are in the same chunk
        for (const name of ['tavrin.dialogs', ...names]) activateLazyModule($injector, name);
        return Object.fromEntries(
          namesToInject.map((name) => {
            const injected: unknown = $injector.get(name);
            if (injected === undefined || injected === null) throw new Error(`${name} could not be injected.`);
            return [name, injected];
          }),
        ) as Pick<Injectables, Name>;
      }

      const loader: TavrinLazyLoad = {
        load<Name extends keyof Injectables = never>(modules: string | readonly string[], namesToInject: readonly Name[] = []) {
          if ($rootScope.$emit('tavrin-lazy-load-start').defaultPrevented) {
            return $q.reject(new Error('Lazy loading was prevented'));
          }
          let order: string[];
          try {
            order = orderOf(typeof modules === 'string' ? [modules] : modules).map(({ name }) => name);
          } catch (error) {
            return $q.reject(error);
          }
          return $q.when(loadAndInject(order, namesToInject)).catch((error) => {
            console.error(error);
            // injected here, because the dialog's own services need this loader
            const { openErrorDialog } = $injector.get('ErrorDialogService');
            const isOnline = $injector.get('TavrinStore').isOnline();
            // without a connection, "Try again" would replace the app by an error page of the browser
            const failure = { error: isOnline ? TavrinErrorCodes.UNKNOWN_ERROR : TavrinErrorCodes.NOT_AVAILABLE_OFFLINE };
            const { current, transition } = $injector.get('$state');
            if (!current.name || transition) {
              // the URL already leads to the screen that could not be opened
              void openErrorDialog({ ...failure, ...(current.name && { onBack: () => window.history.back() }) });
              return $q.reject(new Error(error?.message));
            }
            // The user returns to the open screen, and has been told: reject without a reason, as if they had cancelled.
            return $q<never>((_resolve, reject) => {
              if (!openErrorDialog({ ...failure, onBack: reject })) reject();
            });
          });
        },

        makeDialog: (moduleName, dialogName) =>
          ((params: unknown) => {
            const dialog = loader
              .load(moduleName, [dialogName])
              .then((injected) => (injected[dialogName] as (params: unknown) => DialogHandle)(params));
            // toggles do this themselves
            if (window.event?.type !== 'click') return dialog;
            const awaited = unlessLeft({ $q, $rootScope }, dialog);
            // a grid delays all keys
            if (!getFocused()?.closest('[role="grid"]')) awaited.then(undefined, holdTextForDialog());
            return awaited;
          }) as never,

        loadIntoDocument: ({ doc, modules }) => $q.when($q.resolve().then(() => loadFilesIntoDocument(doc, orderOf(modules)))),
      };
      return loader;
    },
  ),
);
