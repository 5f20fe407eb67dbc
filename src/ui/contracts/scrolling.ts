/** Areas that scroll. */

export interface ScrollOptions {
  suppressScrollX?: boolean;
  suppressScrollY?: boolean;
  /** Pixels of overflow that do not count as something to scroll. */
  scrollXMarginOffset?: number;
  scrollYMarginOffset?: number;
  useKeyboard?: boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Makes an element a scroll pane for the life of the scope, as the attribute `tavrin-ui-scrollpane` does. */
    tavrinUiScrollpaneInit: (options: {
      scope: angular.IScope;
      element: JQLite;
      attributes: Readonly<Record<string, string>> | angular.IAttributes;
    }) => void;
  }
}
