import type { ObservableValue, ReadOnlyObservableValue } from './observables';

/** Binding kinds that can produce a value of this type. */
type KindFor<Name, Value> = Name extends `${string}$`
  ? '=' | '$' | (Value extends { setValue: unknown } ? never : '<') | (Value extends ReadOnlyObservableValue<boolean> ? '!$' : never)
  : '*' | (Value extends Function ? '&' : Value extends string ? '@' : Value extends boolean ? '!' | '!*' : never);

/**
 * One instruction for each declared binding. The attribute has the binding's name without its trailing `$`, unless another name
 * follows the kind. With a leading `?`, which only an optional binding may have, it is left out if the attribute is missing.
 *
 *     &   function that evaluates the expression with the locals given    @   the text
 *     !   set without a value, to "true" or to its own name               *   the value, once
 *     !*  flag, evaluated once                                            =   the owner's observable, to be written too
 *     <   the same, read only                                             $   follows the expression
 *     !$  follows the expression as a boolean
 */
export type InstructionsFor<Bindings> = {
  [Name in keyof Bindings]-?: `${undefined extends Bindings[Name] ? '?' | '' : ''}${KindFor<Name, NonNullable<Bindings[Name]>>}${string}`;
};

/** `tavgularComponentBindings<{ list: List; name$: ObservableValue<string> }>($scope, $attrs, { list: '*', name$: '=' })` */
type ReadBindings = <Bindings = never>(
  scope: angular.IScope,
  attributes: angular.IAttributes,
  config: NoInfer<InstructionsFor<Bindings>>,
) => Bindings;

/** The controller of `tav-scheduler`, which determines when the directives inside of it update the page. */
export interface TavSchedulerController {
  scheduleFn: 'requestAnimationFrame' | 'requestIdleCallback' | 'applyAsync' | 'instant' | (string & {});
}

export interface ExpressionOptions<Value> {
  scope: angular.IScope;
  expression?: string;
  transform?: (value: unknown) => Value;
}

interface TavgularUtils {
  /** Runs the update when the scheduler allows it, or later in the digest if there is none. Skips destroyed scopes. */
  apply(scope: angular.IScope, update: () => void, scheduler?: TavSchedulerController | null): void;
  /** Returns all nodes from the first to the last one of a block, including nodes inserted later. */
  getBlockNodes(nodes: ArrayLike<Node>): ArrayLike<Node>;
  createMap<Value>(): Record<string, Value>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Finds the observables of a template expression and rewrites it to read their values. */
    tavgularParseExpression: (expression?: string) => { observableVariableNames: string[]; expression: string };
    /** The caller specifies the type of the expression. */
    ObservableValueFromTavgularExpression: <Value = unknown>(options: ExpressionOptions<Value>) => ObservableValue<Value>;
    /** Reads a directive's attributes on its own scope. */
    tavgularBindings: ReadBindings;
    /** Reads a component's attributes on the scope around it. */
    tavgularComponentBindings: ReadBindings;
    tavgularUtils: TavgularUtils;
    /** Keeps a field and an observable in sync. */
    attachTavModel: (options: { scope: angular.IScope; element: JQuery; model$: ObservableValue<string> }) => void;
  }
}

declare global {
  interface JQuery<TElement = HTMLElement> {
    /** Returns the data that `tav-data` has attached to the element, or its member at the given dotted path. */
    tavData(path?: string): unknown;
    tavData$(): ReadOnlyObservableValue<unknown> | undefined;
  }
}
