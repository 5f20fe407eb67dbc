import type { Injectables } from '../../framework/injectables';
import type { AppType } from '../../shared/records';
import type { DialogHandle, MultiSelectDialogParams, SelectDialogParams } from '../../ui/contracts';

/** The injectables that make a dialog. */
export type DialogName = Extract<keyof Injectables, `${string}Dialog` | 'GlobalEntriesSidepanel'>;

/**
 * Fetches the dialog's module when it is not there yet, and makes the dialog, with the parameters and the result that its contract
 * declares. The caller opens it.
 */
export type OpenerOf<Name extends DialogName> = Name extends 'TavrinUiSelectDialog'
  ? // a conditional type would lose the type parameter of these two
    <Option>(params: SelectDialogParams<Option>) => angular.IPromise<DialogHandle<Option | null>>
  : Name extends 'TavrinUiMultiSelectDialog'
    ? <Option>(params: MultiSelectDialogParams<Option>) => angular.IPromise<DialogHandle<Option[]>>
    : Injectables[Name] extends (...parameters: infer Parameters) => infer Dialog
      ? (...parameters: Parameters) => angular.IPromise<Awaited<Dialog>>
      : never;

/** A module that loads on demand, as other code sees it. */
export interface LazyModuleConfiguration {
  name: string;
  /** Scripts and style sheets with fixed URLs, for documents other than the page's own. */
  files: readonly string[];
  dependencies: readonly string[];
  appTypes?: readonly AppType[];
  /** The module's files must load one after another. */
  serie?: boolean;
}

/** The table of all modules that load on demand. */
export interface TavrinLazyModules {
  modules: readonly LazyModuleConfiguration[];
  /** View type -> the module that draws it. */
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
  /** Puts the modules' scripts and style sheets into another document, such as the frame of a print preview. */
  loadIntoDocument(options: { doc: Document; modules: readonly string[] }): angular.IPromise<void>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    tavrinLazyLoad: TavrinLazyLoad;
    TavrinLazyModules: TavrinLazyModules;
  }
}
