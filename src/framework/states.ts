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

/** All states of the router, as keys. `shell/contracts/stateNames.ts` declares them. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface StateNames {}

export type StateName = keyof StateNames;

/** A literal must be a state or a relative path. Names that are only known at run time are not checked. */
type Checked<Name extends string> = string extends Name ? Name : Name extends StateName | `${'.' | '^'}${string}` ? Name : StateName;
type Target<Name extends string> = Checked<Name> | StateDeclaration | StateObject;

/** The injected `$state`, which rejects unknown state names. */
export interface TypedStateService extends Omit<StateService, 'go' | 'href' | 'is' | 'reload' | 'target' | 'transitionTo'> {
  go<Name extends string>(to: Target<Name>, params?: RawParams, options?: TransitionOptions): TransitionPromise;
  transitionTo<Name extends string>(to: Target<Name>, params?: RawParams, options?: TransitionOptions): TransitionPromise;
  target<Name extends string>(to: Target<Name>, params?: RawParams, options?: TransitionOptions): TargetState;
  href<Name extends string>(to: Target<Name>, params?: RawParams, options?: HrefOptions): string;
  is<Name extends string>(state: Target<Name>, params?: RawParams): boolean;
  reload<Name extends string>(state?: Target<Name>): Promise<StateObject>;
}

/** The injected `$stateProvider`. New states must be added to `StateNames`. */
export interface TypedStateProvider {
  state(name: StateName, declaration: Ng1StateDeclaration): TypedStateProvider;
}
