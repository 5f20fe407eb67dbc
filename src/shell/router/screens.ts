import type { Transition } from '@uirouter/angularjs';
import { expose } from '../../binding/screen';
import { type Injectables, type Injector, inject } from '../../framework/injectables';
import type { DialogHandle } from '../../ui/contracts';
import type { DialogName, OpenerOf, RouterServiceProvider } from '../contracts';

export const getOrLoadTemplate: RouterServiceProvider['getOrLoadTemplate'] = ({ templateUrl, $http, $templateCache }) =>
  $templateCache.get<string>(templateUrl) ??
  $http.get<string>(templateUrl).then(({ data }) => {
    $templateCache.put(templateUrl, data);
    return data;
  });

/** Loads a lazy module before a state is entered. `after` contains the resolves that must succeed first. */
export const lazyLoad = (moduleName: string, after: (keyof Injectables)[] = []) =>
  inject(['tavrinLazyLoad', ...after], (tavrinLazyLoad) => tavrinLazyLoad.load(moduleName));

/** Opens a dialog of a lazy module. */
export const makeDialog = <Name extends DialogName>($injector: Injector, moduleName: string, name: Name) =>
  $injector.get('tavrinLazyLoad').makeDialog(moduleName, name);

/** Opens a dialog with parameters from a URL. */
export type OpenerOfState = (parameters?: unknown) => angular.IPromise<DialogHandle>;

type Controller = string | angular.Injectable<(...values: never[]) => unknown>;

export const getScreenTemplate = ($injector: Injector, templateUrl: string) =>
  getOrLoadTemplate({ templateUrl, $http: $injector.get('$http'), $templateCache: $injector.get('$templateCache') });

/** A view with its template and controller. */
export const screen = (templateUrl: string, controller: Controller) => ({
  templateProvider: inject(['$injector'], ($injector) => getScreenTemplate($injector, templateUrl)),
  controllerProvider: inject([], () => controller),
});

interface DialogPage<Name extends DialogName> {
  /** The lazy module of the dialog, and the dialog's name in it. */
  from: string;
  name: Name;
  containerKey?: string;
  /** Returns the parameters for the dialog. */
  getParameters?: (transition: Transition) => Parameters<OpenerOf<Name>>[0];
  onOpen?: (transition: Transition) => void;
  /** The state to open when the dialog is closed. Phones show the dialog as a sheet, so closing it would otherwise leave an empty page. */
  closesTo?: string;
  /** Returns the edition's own dialog, which replaces the one above. */
  getOpener?: ($injector: Injector) => OpenerOf<Name> | null;
}

/** A view that only contains a dialog, which is part of the page. */
export const dialogPage = <Name extends DialogName>({
  from,
  name,
  containerKey,
  getParameters,
  onOpen,
  closesTo,
  getOpener,
}: DialogPage<Name>) => ({
  template:
    '<tavrin-ui-inline-dialog-container dialog="getDialog()" container-key="containerKey" on-toggle="onToggle(isOpen)"></tavrin-ui-inline-dialog-container>',
  controller: inject(['$injector', '$scope', '$transition$', 'tavrinLazyLoad'], ($injector, $scope, $transition$, tavrinLazyLoad) => {
    expose($scope, {
      containerKey,
      getDialog: () => ((getOpener?.($injector) ?? tavrinLazyLoad.makeDialog(from, name)) as OpenerOfState)(getParameters?.($transition$)),
      onToggle(isOpen: boolean) {
        if (isOpen) return onOpen?.($transition$);
        const $state = $injector.get('$state');
        // do nothing if the user is already navigating elsewhere
        if (closesTo && !$state.transition && $state.is($transition$.to().name!)) $state.go(closesTo);
      },
    });
  }),
});
