import type { Transition } from '@uirouter/angularjs';
import { expose } from '../../binding/screen';
import { type Injectables, type Injector, inject } from '../../framework/injectables';
import type { DialogName, DialogOpener, RouterServiceProvider } from '../contracts';

export const getOrLoadTemplate: RouterServiceProvider['getOrLoadTemplate'] = ({ templateUrl, $http, $templateCache }) =>
  $templateCache.get<string>(templateUrl) ??
  $http.get<string>(templateUrl).then(({ data }) => {
    $templateCache.put(templateUrl, data);
    return data;
  });

/** False for a module that is not built. Once all are, nothing stands in for a screen any more. */
export const hasModule = ($injector: Injector, moduleName: string) =>
  !$injector.has('screenToCome') || $injector.get('TavrinLazyModules').modules.some(({ name }) => name === moduleName);

/**
 * For the resolves of a state, which is entered when the module is there; `after` names resolves that must succeed first. A
 * module that is not built keeps nobody waiting.
 */
export const lazyLoad = (moduleName: string, after: (keyof Injectables)[] = []) =>
  inject(['$injector', 'tavrinLazyLoad', ...after], ($injector, tavrinLazyLoad) =>
    hasModule($injector, moduleName) ? tavrinLazyLoad.load(moduleName) : null,
  );

/** Opens a dialog of a lazy module; while that is not built, the one that says so. */
export const makeDialog = ($injector: Injector, moduleName: string, name: DialogName): DialogOpener =>
  hasModule($injector, moduleName)
    ? ($injector.get('tavrinLazyLoad').makeDialog(moduleName, name) as DialogOpener)
    : (parameters) =>
        $injector
          .get('$q')
          .resolve()
          .then(() => ($injector.get(name) as any)(parameters));

type Controller = string | angular.Injectable<(...values: any[]) => unknown>;

const isToCome = ($injector: Injector, templateUrl: string) =>
  $injector.has('screenToCome') && !$injector.get('$templateCache').get(templateUrl);

/** The template of a screen; while it is not built, that of the page in its place. */
export const getScreenTemplate = ($injector: Injector, templateUrl: string) =>
  isToCome($injector, templateUrl)
    ? $injector.get('screenToCome')
    : getOrLoadTemplate({ templateUrl, $http: $injector.get('$http'), $templateCache: $injector.get('$templateCache') });

export const getScreenController = ($injector: Injector, templateUrl: string, controller: Controller): Controller =>
  isToCome($injector, templateUrl) ? inject([], () => {}) : controller;

/** A view with its template and controller. */
export const screen = (templateUrl: string, controller: Controller) => ({
  templateProvider: inject(['$injector'], ($injector) => getScreenTemplate($injector, templateUrl)),
  controllerProvider: inject(['$injector'], ($injector) => getScreenController($injector, templateUrl, controller)),
});

interface DialogPage {
  /** The lazy module of the dialog, and the name under which it makes it. */
  from: string;
  name: DialogName;
  containerKey?: string;
  /** What the dialog is made with. */
  getParameters?: (transition: Transition) => unknown;
  onOpen?: (transition: Transition) => void;
  /** An edition's own dialog in place of the one named. */
  getOpener?: ($injector: Injector) => ((parameters?: any) => unknown) | null;
}

/** A view that is one dialog in the flow of the page. */
export const dialogPage = ({ from, name, containerKey, getParameters, onOpen, getOpener }: DialogPage) => ({
  templateProvider: inject(['$injector'], ($injector) =>
    hasModule($injector, from)
      ? '<tavrin-ui-inline-dialog-container dialog="getDialog()" container-key="containerKey" on-toggle="onToggle(isOpen)"></tavrin-ui-inline-dialog-container>'
      : $injector.get('screenToCome'),
  ),
  controller: inject(['$injector', '$scope', '$transition$', 'tavrinLazyLoad'], ($injector, $scope, $transition$, tavrinLazyLoad) => {
    expose($scope, {
      containerKey,
      getDialog: () => (getOpener?.($injector) ?? (tavrinLazyLoad.makeDialog(from, name) as DialogOpener))(getParameters?.($transition$)),
      onToggle(isOpen: boolean) {
        if (isOpen) onOpen?.($transition$);
      },
    });
  }),
});
