import type { StateParams, TransitionService, UIRouter, UrlRouterProvider, UrlService } from '@uirouter/angularjs';
import type { QService } from './promises';
import type { RootScope } from './rootScope';
import type { TypedStateProvider, TypedStateService } from './states';
import type { TranslateProvider, TranslateService } from './translate';

/** The injector, typed by service name. Services that depend on each other must call it when they are used, not when they are created. */
export interface Injector extends Omit<angular.auto.IInjectorService, 'get'> {
  get<Name extends keyof Injectables>(name: Name): Injectables[Name];
}

/**
 * All injectable services by name. The contracts of the areas (`contracts.ts`) add theirs: `declare module '../framework/injectables'
 * { interface Injectables { … } }`.
 */
export interface Injectables {
  $animate: angular.animate.IAnimateService;
  $attrs: angular.IAttributes;
  /** Changes the URL without opening its state. */
  $browser: { url(url: string): unknown; $$checkUrlChange(): void };
  $cacheFactory: angular.ICacheFactoryService;
  $compile: angular.ICompileService;
  $controller: angular.IControllerService;
  $document: angular.IDocumentService;
  $element: JQLite;
  $exceptionHandler: angular.IExceptionHandlerService;
  $filter: angular.IFilterService;
  $http: angular.IHttpService;
  $injector: Injector;
  $interpolate: angular.IInterpolateService;
  $interval: angular.IIntervalService;
  $location: angular.ILocationService;
  $log: angular.ILogService;
  $parse: angular.IParseService;
  $q: QService;
  $rootElement: JQLite;
  $rootScope: RootScope;
  $sce: angular.ISCEService;
  $scope: angular.IScope;
  $state: TypedStateService;
  $stateParams: StateParams;
  $templateCache: angular.ITemplateCacheService;
  $templateRequest: angular.ITemplateRequestService;
  $timeout: angular.ITimeoutService;
  $transclude: angular.ITranscludeFunction;
  $transitions: TransitionService;
  $translate: TranslateService;
  $uiRouter: UIRouter;
  $urlService: UrlService;
  $window: angular.IWindowService;

  // for configuration blocks
  $animateProvider: angular.animate.IAnimateProvider;
  $compileProvider: angular.ICompileProvider;
  $httpProvider: angular.IHttpProvider;
  $locationProvider: angular.ILocationProvider;
  $provide: angular.auto.IProvideService;
  $qProvider: angular.IQProvider;
  $sceDelegateProvider: angular.ISCEDelegateProvider;
  $stateProvider: TypedStateProvider;
  $translateProvider: TranslateProvider;
  $uiRouterProvider: UIRouter;
  $urlRouterProvider: UrlRouterProvider;
}

/** The name of a value that a dialog or state resolves for its controller. See `local`. */
export type Local<Value> = string & { readonly localValue: Value };
type Resolved<Entry> = Awaited<
  [Extract<Entry, Function>] extends [never] ? Entry : Entry extends (...values: never) => infer Result ? Result : never
>;

/** Injects a value of a dialog's or state's `resolve`, with its type: `inject(['$scope', local(resolve, 'users')], …)`. */
export const local = <Resolve, Name extends keyof Resolve & string>(_resolve: Resolve, name: Name) =>
  name as string as Local<Resolved<Resolve[Name]>>;

type Dependency = keyof Injectables | Local<unknown>;
/** With this type, a misspelt name is a single error at the name, not one for each parameter. */
// biome-ignore lint/suspicious/noExplicitAny: with a real type here, TypeScript would report every parameter
type Value<Name> = keyof Injectables extends Name ? any : Name extends Local<infer Value> ? Value : Injectables[Name & keyof Injectables];
type Values<Names extends readonly Dependency[]> = { -readonly [Index in keyof Names]: Value<Names[Index]> };

/** Annotates a function for AngularJS with the names of its dependencies. The types of its parameters are derived from the names. */
export function inject<const Names extends readonly Dependency[], Result>(
  names: Names,
  make: (...values: Values<Names>) => Result,
): angular.Injectable<(...values: Values<Names>) => Result> {
  // not an arrow function, because AngularJS calls some of these with `new`
  return [
    ...names,
    function (this: unknown, ...values: Values<Names>) {
      return make.apply(this, values);
    },
  ] as never;
}
