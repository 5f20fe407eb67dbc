import type { Injectables } from '../../framework/injectables';
import type { AppType } from '../../shared/records';
import type { DialogHandle, MultiSelectDialogParams, SelectDialogParams } from '../../ui/contracts';

/** The injectables that create a dialog. */
export type DialogName = Extract<keyof Injectables, `${string}Dialog` | 'GlobalEntriesSidepanel'>;

/**
 * Loads the module of the dialog if necessary, and creates the dialog, with the parameters and the result from its contract. The
 * caller opens it.
 */
export type OpenerOf<Name extends DialogName> = Name extends 'TavrinUiSelectDialog'
  ? // a conditional type would lose the type parameter of these two
    <Option>(params: SelectDialogParams<Option>) => angular.IPromise<DialogHandle<Option | null>>
  : Name extends 'TavrinUiMultiSelectDialog'
    ? <Option>(params: MultiSelectDialogParams<Option>) => angular.IPromise<DialogHandle<Option[]>>
    : Injectables[Name] extends (...parameters: infer Parameters) => infer Dialog
      ? (...parameters: Parameters) => angular.IPromise<Awaited<Dialog>>
      : never;

/** The configuration of a lazy module. */
export interface LazyModuleConfiguration {
  name: string;
  /** Scripts and style sheets with fixed URLs, for documents other than the page itself. */
  files: readonly string[];
  dependencies: readonly string[];
  appTypes?: readonly AppType[];
  /** Whether the files of the module must be loaded one after the other. */
  serie?: boolean;
}

/** Contains all lazy modules. */
export interface TavrinLazyModules {
  modules: readonly LazyModuleConfiguration[];
  /** Maps view types to the modules that render them. */
  viewModuleNames: Readonly<Record<string, string>>;
}

/** Loads all code that is not in the start-up bundle. */
export interface TavrinLazyLoad {
  /** Loads modules together with their dependencies, and resolves with the named services. */
  load<Name extends keyof Injectables = never>(
    modules: string | readonly string[],
    namesToInject?: readonly Name[],
  ): angular.IPromise<Pick<Injectables, Name>>;
  makeDialog<Name extends DialogName>(moduleName: string, dialogName: Name): OpenerOf<Name>;
  /** Adds the modules' scripts and style sheets to another document, for example a frame for printing. */
  loadIntoDocument(options: { doc: Document; modules: readonly string[] }): angular.IPromise<void>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    tavrinLazyLoad: TavrinLazyLoad;
    TavrinLazyModules: TavrinLazyModules;
  }
}
