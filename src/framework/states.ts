import type {
  HrefOptions,
  Ng1StateDeclaration,
  RawParams,
  StateDeclaration,
  StateObject,
  StateService,
  TargetState,
  TransitionOptions,
  TransitionPromise,
} from '@uirouter/angularjs';

/** Every state of the router, as keys. `shell/contracts/stateNames.ts` fills it. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface StateNames {}

export type StateName = keyof StateNames;

/** A literal must be a state or a relative path. A name that is only known at run time, such as one from a URL, passes. */
type Checked<Name extends string> = string extends Name ? Name : Name extends StateName | `${'.' | '^'}${string}` ? Name : StateName;
type Target<Name extends string> = Checked<Name> | StateDeclaration | StateObject;

/** `$state` as it is injected: it refuses a misspelt state name. */
export interface TypedStateService extends Omit<StateService, 'go' | 'href' | 'is' | 'reload' | 'target' | 'transitionTo'> {
  go<Name extends string>(to: Target<Name>, params?: RawParams, options?: TransitionOptions): TransitionPromise;
  transitionTo<Name extends string>(to: Target<Name>, params?: RawParams, options?: TransitionOptions): TransitionPromise;
  target<Name extends string>(to: Target<Name>, params?: RawParams, options?: TransitionOptions): TargetState;
  href<Name extends string>(to: Target<Name>, params?: RawParams, options?: HrefOptions): string;
  is<Name extends string>(state: Target<Name>, params?: RawParams): boolean;
  reload<Name extends string>(state?: Target<Name>): Promise<StateObject>;
}

/** `$stateProvider` as it is injected: a new state must be added to `StateNames`. */
export interface TypedStateProvider {
  state(name: StateName, declaration: Ng1StateDeclaration): TypedStateProvider;
}
