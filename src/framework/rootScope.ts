import type { StateDeclaration, TransitionOptions } from '@uirouter/angularjs';

export type State = StateDeclaration & { name: string };
export type StateParams = Readonly<Record<string, unknown>>;
type StateChange = [to: State, toParams: StateParams, from: State, fromParams: StateParams];

/**
 * The events of the root scope, with the arguments that follow the event object. The areas add theirs in their contracts: `declare
 * module '../../framework/rootScope' { interface RootScopeEvents { … } }`.
 */
export interface RootScopeEvents {
  $locationChangeStart: [newUrl: string, oldUrl: string];
  $locationChangeSuccess: [newUrl: string, oldUrl: string];
  $stateChangeStart: [...StateChange, options?: TransitionOptions];
  $stateChangeSuccess: StateChange;
  $stateChangeCancel: StateChange;
  $stateChangeError: [...StateChange, error: unknown];
  $viewContentLoaded: [view?: unknown];
  $translateChangeSuccess: [change: { language: string }];
}

export type RootScopeEventName = keyof RootScopeEvents;

/** The injected `$rootScope`, which only accepts events in `RootScopeEvents`. */
export interface RootScope extends angular.IRootScopeService {
  $on<Name extends RootScopeEventName>(
    name: Name,
    listener: (event: angular.IAngularEvent, ...values: RootScopeEvents[Name]) => unknown,
  ): () => void;
  $emit<Name extends RootScopeEventName>(name: Name, ...values: RootScopeEvents[Name]): angular.IAngularEvent;
  $broadcast<Name extends RootScopeEventName>(name: Name, ...values: RootScopeEvents[Name]): angular.IAngularEvent;
}
