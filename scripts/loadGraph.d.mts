/**
 * Types the functions that work out, from file names and source text read on each call, which
 * templates, style sheets and dialog files go with a source file.
 */
export interface DialogFile {
  file: string;
  area: string;
  names: string[];
  /**
   * Components and directives are dashed as in markup, so `userCard` becomes `user-card`; filters
   * keep their name.
   */
  tags: string[];
}

export function withoutComments(text: string): string;
export function keyOfFile(root: string, file: string): string;
export function templatesNamedBy(root: string, file: string, text: string): string[];
export function sheetOf(root: string, template: string): string | null;
export function resolveImport(root: string, file: string, specifier: string): string | null;
export function generalSheets(root: string): string[];
export function dialogFiles(root: string): DialogFile[];
/**
 * Follows templates and helpers too, but adds only dialog files to the result, after the given
 * ones.
 */
export function withNeededDialogs(root: string, files: string[], dialogs?: DialogFile[]): string[];
export function filesOfLazyModule(root: string, glue: string): string[];
export function filesBelow(folder: string): string[];
export function readLazyModule(root: string, glue: string): { name: string; isForFirstScreen: boolean };
